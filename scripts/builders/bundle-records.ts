// A command needs few of the schema's many classes, and defining them all takes long. So in a bundle each is a module
// of its own, and imports of several are split.
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Plugin } from 'esbuild';

const moduleOf = (name: string): string => (name.startsWith('Proto') ? `protoapi.ts?${name}` : 'wire.ts');

/** The names in an import list, without those that are only types. */
export const importedValues = (list: string): string[] =>
  list
    .split(',')
    .map((name) => name.trim())
    .filter((name) => name && !name.startsWith('type '));

export const withOwnRecords = (source: string): string =>
  source.replace(/import \{([^}]+)\} from '([^']+\/schema)\/index\.ts';/g, (_, list: string, folder: string) =>
    importedValues(list)
      .map((name) => `import { ${name} } from '${folder}/${moduleOf(name)}';`)
      .join(''),
  );

export const records: Plugin = {
  name: 'records',
  setup({ onResolve, onLoad }) {
    let texts: Promise<string[]> | undefined;
    onResolve({ filter: /\?Proto\w+$/ }, ({ path, resolveDir }) => {
      const [file = '', name] = path.split('?');
      return { path: join(resolveDir, file), suffix: `?${name}` };
    });
    onLoad({ filter: /[\\/]protoapi\.ts$/ }, async ({ path, suffix }) => {
      texts ??= readFile(path, 'utf8').then((text) => text.split(/^(?=export )/m));
      const [start, ...records] = await texts;
      const name = suffix.slice(1);
      const own = records.find((text) => text.split(/\W+/, 3)[2] === name)!;
      const others = [...new Set(own.match(/\bProto\w+/g))].filter((each) => each !== name);
      const imports = others.map((each) => `import { ${each} } from './${moduleOf(each)}';`);
      return { loader: 'ts', contents: [start, ...imports, own].join('\n') };
    });
  },
};
