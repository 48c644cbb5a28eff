// Takes a program apart, so that a run reads and makes little more than what it uses.
import { basename, extname } from 'node:path';
import { build, transform, type BuildOptions } from 'esbuild';
import type { Bundle } from './bundle.ts';

/** Names stay, and lines are short: a failure tells where it was by both. */
export const form = {
  platform: 'node',
  target: 'node24',
  minifyWhitespace: true,
  minifySyntax: true,
  lineLimit: 160,
} as const;

/** Begins with the program's own part, and makes each other one when somebody asks for it. */
const beginning = (main: string): string => `
const made = {};
const use = (name) => {
  if (!name.startsWith('./')) return require(name);
  if (!made[name]) {
    const file = name.startsWith('./chunk-') ? './${main}-shared.js' : name;
    const make = parts[name] ?? require(file.replace('.js', '.cjs'))[name];
    make((made[name] = { exports: {} }), use, later);
  }
  return made[name].exports;
};
const later = async (name) => use(name);
use('./${main}.js');`;

/** One file has what each start needs, another what several commands share, and each command has one for the rest. */
export async function bundleParts(entry: string, options: BuildOptions): Promise<Bundle> {
  const built = await build({ ...options, entryPoints: [entry], format: 'esm', splitting: true });
  const { outputs, inputs } = built.metafile!;
  const importsOf = new Map(Object.entries(outputs).map(([path, { imports }]) => [basename(path), imports]));
  const main = basename(entry, extname(entry));
  const atStart = new Set([`${main}.js`]);
  for (const part of atStart)
    for (const { path, kind, external } of importsOf.get(part)!)
      if (!external && kind === 'import-statement') atStart.add(basename(path));

  const files = new Map<string, string[]>();
  for (const { path, text } of built.outputFiles!) {
    const part = basename(path);
    const { code } = await transform(text, { ...form, format: 'cjs', sourcefile: 'part.mjs' });
    const own = code.replaceAll('import("./', 'later("./');
    const file = atStart.has(part) ? main : part.startsWith('chunk-') ? `${main}-shared` : basename(part, '.js');
    files.set(file, [...(files.get(file) ?? []), `"./${part}"(module,require,later){${own}}`]);
  }
  return {
    files: Array.from(files, ([name, parts]) => {
      const table = `{${parts.join(',\n')}}`;
      const text = name === main ? `const parts=${table};${beginning(main)}` : `module.exports=${table};`;
      return { name: `${name}.cjs`, contents: Buffer.from(text) };
    }),
    sources: Object.keys(inputs),
  };
}
