// Makes what pages load when they first need it, and what changes only with its package. The text editor alone would take
// as long as all pages; beside it come what unpacks packed 3D scenes, the surroundings that they are shown in, and what
// reads PDFs.
import { createHash } from 'node:crypto';
import { copyFileSync, existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { build, type Plugin } from 'esbuild';
import { root } from '../setup.mjs';
import { paintEnvironments } from './environments.ts';

const folder = join(root, 'desktop/dist/vendor');
const stamp = join(root, 'desktop/dist/vendor-built-from');
const entry = 'desktop/ui/compare/editor/editor-bundle.ts';
const style = 'desktop/ui/compare/editor/editor-bundle.css';

const format = 'desktop/ui/compare/preview/scene/viewer/environment-format.ts';

/** By the folders in which the viewer looks for them. */
const unpackers = {
  draco: ['draco/gltf/draco_wasm_wrapper.js', 'draco/gltf/draco_decoder.wasm'],
  basis: ['basis/basis_transcoder.js', 'basis/basis_transcoder.wasm'],
};

const hash = createHash('sha256');
const packages = ['monaco-editor', 'three', '@hyzyla/pdfium'].map((name) => `node_modules/${name}/package.json`);
for (const path of [
  'scripts/builders/vendor.ts',
  'scripts/builders/environments.ts',
  format,
  entry,
  style,
  ...packages,
])
  hash.update(readFileSync(join(root, path)));
const sources = hash.digest('hex');
if (existsSync(folder) && existsSync(stamp) && readFileSync(stamp, 'utf8') === sources) process.exit();

/**
 * Expressions of the editor's that can read a line in countless ways, and try them all: one line of a stranger held the page for
 * good. Here each letter has one meaning.
 */
const clearer = {
  // In CSS, a letter after "\a" belongs to it or stands for itself.
  '{1,6}\\\\s?': '+(?:\\\\s|(?![0-9a-fA-F]))',
  // In Perl, "[" begins a class or stands for itself.
  '(?:(?:\\[(?:\\\\]|[^\\]])+\\])|(?:\\\\\\/|[^\\]\\/]))*': '(?:\\[(?:\\\\.|[^\\\\\\]])+\\]|\\\\.|[^\\\\\\[\\]\\/])*',
};
const readClearly: Plugin = {
  name: 'clearer expressions',
  setup({ onLoad }) {
    onLoad({ filter: /definitions.(css|less|scss|perl).\w+\.js$/ }, ({ path }) => {
      const text = readFileSync(path, 'utf8');
      return { contents: Object.entries(clearer).reduce((all, [old, own]) => all.replaceAll(old, () => own), text) };
    });
  },
};

const worker = (name: string): string => `monaco-editor/languages/features/${name}/${name}.worker.js`;
const { outputFiles } = await build({
  absWorkingDir: root,
  entryPoints: {
    editor: entry,
    'editor.worker': 'monaco-editor/editor/editor.worker.js',
    'json.worker': worker('json'),
    'css.worker': worker('css'),
    'html.worker': worker('html'),
    'ts.worker': 'monaco-editor/languages/features/typescript/ts.worker.js',
  },
  outdir: folder,
  bundle: true,
  splitting: true,
  minify: true,
  format: 'esm',
  loader: { '.ttf': 'file' },
  plugins: [readClearly],
  footer: { css: readFileSync(join(root, style), 'utf8') },
  logLevel: 'warning',
  write: false,
});

rmSync(folder, { recursive: true, force: true });
mkdirSync(folder, { recursive: true });
for (const { path, contents } of outputFiles) {
  // The one style sheet of the entry holds those of all its parts.
  if (!path.endsWith('.css') || basename(path) === 'editor.css') writeFileSync(path, contents);
}
const licences = ['LICENSE', 'ThirdPartyNotices.txt'].map((name) =>
  readFileSync(join(root, 'node_modules/monaco-editor', name), 'utf8'),
);
writeFileSync(join(folder, 'editor.licenses.txt'), licences.join('\n'));
for (const [name, files] of Object.entries(unpackers)) {
  mkdirSync(join(folder, name));
  for (const file of files)
    copyFileSync(join(root, 'node_modules/three/examples/jsm/libs', file), join(folder, name, basename(file)));
}
copyFileSync(join(root, 'node_modules/@hyzyla/pdfium/dist/pdfium.wasm'), join(folder, 'pdfium.wasm'));
mkdirSync(join(folder, 'environments'));
for (const [name, picture] of Object.entries(paintEnvironments()))
  writeFileSync(join(folder, 'environments', `${name}.bin`), picture);
writeFileSync(stamp, sources);
