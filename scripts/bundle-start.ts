import type { Script } from 'node:vm';

type Use = (name: string) => object;
type Parts = Record<string, (module: { exports: object }, use: Use, later: (name: string) => Promise<object>) => void>;

interface PartFile {
  script: Script;
  kept: string;
  isKept: boolean;
}

/**
 * Begins with a program's own part, and makes each other one when somebody asks for it. This is no module for others: its
 * text becomes the beginning of a bundle, whose `build` changes with any part.
 *
 * Node keeps compiled only what a file needs before it runs. All that a command uses afterwards takes longer to compile
 * than to run, so the first run of each command keeps that for the next ones.
 */
export function startParts(main: string, build: string, require: NodeJS.Require, folder: string): void {
  const { mkdirSync, readFileSync, renameSync, rmSync, writeFileSync } = process.getBuiltinModule('node:fs');
  const { constants, Script } = process.getBuiltinModule('node:vm');
  const compiled = `${process.env['NODE_COMPILE_CACHE']}/compiled`;
  const files: PartFile[] = [];

  const load = (file: string): Parts => {
    // What follows the name changes with the part. The second file is the command's own.
    const name = file.replace(/-\w{8}$/, '');
    const kept = files.length < 2 ? `${compiled}/${name}` : `${files[1]!.kept}-${name}`;
    let cachedData: Buffer | undefined;
    try {
      const bytes = readFileSync(kept);
      const size = (bytes.length - build.length) / 2;
      const code = bytes.subarray(0, size);
      const isWhole = code.equals(bytes.subarray(size, -build.length));
      if (isWhole && bytes.subarray(-build.length).toString() === build) cachedData = code;
    } catch {
      // This is the first run, or nothing can be kept.
    }
    const filename = `${folder}/${file}.cjs`;
    const importModuleDynamically = constants.USE_MAIN_CONTEXT_DEFAULT_LOADER;
    const script = new Script(readFileSync(filename, 'latin1'), { filename, cachedData, importModuleDynamically });
    files.push({ script, kept, isKept: script.cachedDataRejected === false });
    return (script.runInThisContext() as (filename: string) => Parts)(filename);
  };

  const keep = ({ script, kept }: PartFile): void => {
    const draft = `${kept}.${Math.random()}`;
    try {
      mkdirSync(compiled, { recursive: true });
      // Node would run into whatever a disk has done to it. Two copies tell, and no sum is made as quickly.
      const code = script.createCachedData();
      writeFileSync(draft, Buffer.concat([code, code, Buffer.from(build)]));
      renameSync(draft, kept);
    } catch {
      rmSync(draft, { force: true });
    }
  };
  process.on('exit', () => {
    if (process.env['NODE_COMPILE_CACHE'] && !files.every(({ isKept }) => isKept)) files.forEach(keep);
  });

  const parts = load(`${main}-start`);
  const made: Record<string, { exports: object }> = {};
  const use: Use = (name) => {
    if (!name.startsWith('./')) return require(name) as object;
    if (!made[name]) {
      if (!parts[name]) Object.assign(parts, load(name.startsWith('./chunk-') ? `${main}-shared` : name.slice(2, -3)));
      parts[name]!((made[name] = { exports: {} }), use, later);
    }
    return made[name].exports;
  };
  const later = async (name: string): Promise<object> => use(name);
  use(`./${main}.js`);
}
