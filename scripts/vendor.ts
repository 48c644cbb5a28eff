// Bundles the text editor apart from the pages: it takes as long as all of them, and changes only with its package.
import { createHash } from 'node:crypto';
import { existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { build } from 'esbuild';

const root = join(import.meta.dirname, '..');
const folder = join(root, 'desktop/dist/vendor');
const stamp = join(root, 'desktop/dist/vendor-built-from');
const entry = 'desktop/ui/compare/editor/editor-bundle.ts';
const style = 'desktop/ui/compare/editor/editor-bundle.css';

const hash = createHash('sha256');
for (const path of ['scripts/vendor.ts', entry, style, 'node_modules/monaco-editor/package.json'])
  hash.update(readFileSync(join(root, path)));
const sources = hash.digest('hex');
if (existsSync(folder) && existsSync(stamp) && readFileSync(stamp, 'utf8') === sources) process.exit();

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
writeFileSync(stamp, sources);
