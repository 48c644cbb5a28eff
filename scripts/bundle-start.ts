import type { Script } from 'node:vm';

type Use = (name: string) => object;
type Parts = Record<string, (module: { exports: object }, use: Use, later: (name: string) => Promise<object>) => void>;

interface PartFile {
  script: Script;
  kept: string;
  /** How many runs it comes from; 0 when there is none that serves. */
  runs: number;
}

/**
 * Begins with a program's own part, and makes each other one when somebody asks for it. This is no module for others: its
 * text becomes the beginning of a bundle, whose `build` changes with any part.
 *
 * Node keeps compiled only what a file needs before it runs. All that a command uses afterwards takes longer to compile
 * than to run, so it is kept for the next ones. The first few runs of a command add to it: none uses everything, and one
 * that fails uses little.
 */
export function startParts(main: string, build: string, require: NodeJS.Require, folder: string): void {
  const { mkdirSync, readFileSync, renameSync, rmSync, writeFileSync } = process.getBuiltinModule('node:fs');
  const { constants, Script } = process.getBuiltinModule('node:vm');
  const compiled = `${process.env['NODE_COMPILE_CACHE']}/compiled`;
  const files: PartFile[] = [];
  const mostRuns = 8;

  const load = (file: string): Parts => {
    // What follows the name changes with the part. The second file is the command's own.
    const name = file.replace(/-\w{8}$/, '');
    const kept = files.length < 2 ? `${compiled}/${name}` : `${files[1]!.kept}-${name}`;
    let [cachedData, runs]: [Buffer | undefined, number] = [undefined, 0];
    try {
      const bytes = readFileSync(kept);
      const end = bytes.length - build.length - 1;
      const code = bytes.subarray(0, end / 2);
      const isOurs = bytes.subarray(end, -1).toString() === build;
      if (isOurs && code.equals(bytes.subarray(end / 2, end))) [cachedData, runs] = [code, bytes.at(-1)!];
    } catch {
      // This is the first run, or nothing can be kept.
    }
    const filename = `${folder}/${file}.cjs`;
    const importModuleDynamically = constants.USE_MAIN_CONTEXT_DEFAULT_LOADER;
    const script = new Script(readFileSync(filename, 'latin1'), { filename, cachedData, importModuleDynamically });
    files.push({ script, kept, runs: script.cachedDataRejected ? 0 : runs });
    return (script.runInThisContext() as (filename: string) => Parts)(filename);
  };

  const keep = ({ script, kept, runs }: PartFile): void => {
    const draft = `${kept}.${Math.random()}`;
    try {
      mkdirSync(compiled, { recursive: true });
      // Node would run into whatever a disk has done to it. Two copies tell, and no sum is made as quickly.
      const code = script.createCachedData();
      writeFileSync(draft, Buffer.concat([code, code, Buffer.from(build), Buffer.of(Math.min(runs + 1, mostRuns))]));
      renameSync(draft, kept);
    } catch {
      rmSync(draft, { force: true });
    }
  };
  process.on('exit', () => {
    // Node forgets what a long run has compiled and not used again, so such a run has less to keep.
    const isShort = process.cpuUsage().user < 400_000;
    if (process.env['NODE_COMPILE_CACHE'] && isShort && files.some(({ runs }) => runs < mostRuns)) files.forEach(keep);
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
