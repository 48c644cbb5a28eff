// Takes a program apart, so that a run reads and makes little more than what it uses.
import { createHash } from 'node:crypto';
import { basename, extname } from 'node:path';
import { build, transform, type BuildOptions } from 'esbuild';
import type { Bundle } from './bundle.ts';
import { startParts } from './bundle-start.ts';

/** Names stay, and lines are short: a failure tells where it was by both. */
export const form = {
  platform: 'node',
  target: 'node24',
  minifyWhitespace: true,
  minifySyntax: true,
  lineLimit: 160,
} as const;

/**
 * One file has what each start needs, another what several commands share, and each command has one for the rest. The main
 * file brings them together.
 */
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
    const shared = part.startsWith('chunk-') ? `${main}-shared` : basename(part, '.js');
    const file = atStart.has(part) ? `${main}-start` : shared;
    files.set(file, [...(files.get(file) ?? []), `"./${part}"(module,require,later){${own}}`]);
  }
  const texts = Array.from(files, ([name, parts]) => [name, `__filename=>({${parts.join(',\n')}})`]);
  const { code } = await transform(startParts.toString(), form);
  const hash = createHash('sha256').update(texts.join()).update(code).digest('hex');
  texts.push([main, `${code}startParts('${main}','${hash}',require,__dirname);`]);
  return {
    files: texts.map(([name, text]) => ({ name: `${name}.cjs`, contents: Buffer.from(text!) })),
    sources: Object.keys(inputs),
  };
}
