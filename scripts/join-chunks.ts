// The build leaves hundreds of small chunks. This joins those that every start needs into a few of about the same size,
// which the browser parses in parallel.
import { readFileSync, rmSync, writeFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { rolldown, type OutputChunk } from 'rolldown';

const folder = join(import.meta.dirname, '../desktop/dist/ui');
const partsOfStart = 4;

interface Source {
  size: number;
  imports: readonly string[];
}

/** Assigns sources to parts, so that none imports from a later part. */
function partsOf(sources: Map<string, Source>, main: string): Map<string, number> {
  const inOrder = new Set<string>();
  const visited = new Set<string>();
  const visit = (id: string): void => {
    if (visited.has(id)) return;
    visited.add(id);
    for (const needed of sources.get(id)?.imports ?? []) visit(needed);
    inOrder.add(id);
  };
  visit(main);
  const sizeOf = (id: string): number => sources.get(id)?.size ?? 0;
  const whole = [...inOrder].reduce((sum, id) => sum + sizeOf(id), 0);
  const parts = new Map<string, number>();
  let before = 0;
  for (const id of inOrder) {
    // The middle of a file decides, and the main file ends the last part.
    const middle = before + sizeOf(id) / 2;
    parts.set(id, id === main ? partsOfStart - 1 : Math.floor((middle / whole) * partsOfStart));
    before += sizeOf(id);
  }
  return parts;
}

/** Joins the files of the pages, and has their `index.html` ask for all that a start needs at once. */
async function joinChunks(): Promise<void> {
  const main = join(folder, 'main.js');
  const sources = new Map<string, Source>();
  let parts: Map<string, number> | undefined;
  const bundle = await rolldown({
    input: main,
    preserveEntrySignatures: 'allow-extension',
    plugins: [
      {
        name: 'sources',
        moduleParsed: ({ id, code, importedIds }) =>
          void sources.set(id, { size: code?.length ?? 0, imports: importedIds }),
      },
    ],
  });
  const { output } = await bundle.generate({
    minify: { mangle: false, compress: false },
    chunkFileNames: ({ name }) => `${name.replace(/-[\w-]{8}$/, '')}-[hash].js`,
    codeSplitting: {
      includeDependenciesRecursively: false,
      groups: Array.from({ length: partsOfStart }, (_, part) => ({
        name: part === partsOfStart - 1 ? 'main' : `start-${part + 1}`,
        priority: partsOfStart - part,
        test: (id: string) => (parts ??= partsOf(sources, main)).get(id) === part,
      })),
    },
  });
  await bundle.close();

  const chunks = new Map(output.filter((file) => file.type === 'chunk').map((chunk) => [chunk.fileName, chunk]));
  for (const id of sources.keys()) rmSync(id, { force: true });
  for (const { fileName, code } of chunks.values()) writeFileSync(join(folder, fileName), code);
  const page = join(folder, 'index.html');
  const links = neededBy(chunks.get(basename(main))!, chunks).map(
    (name) => `<link rel="modulepreload" href="${name}">`,
  );
  const text = readFileSync(page, 'utf8').replaceAll(/<link rel="modulepreload"[^>]*>/g, '');
  writeFileSync(page, text.replace('</head>', `${links.join('')}</head>`));
}

function neededBy({ imports }: OutputChunk, chunks: Map<string, OutputChunk>): string[] {
  const needed = new Set(imports);
  for (const name of needed) for (const next of chunks.get(name)!.imports) needed.add(next);
  return [...needed];
}

await joinChunks();
