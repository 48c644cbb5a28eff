import { syncBuiltinESMExports } from 'node:module';
import { tmpdir } from 'node:os';
import { basename, dirname, join } from 'node:path';

// Whoever imports this has temporary folders as on a USB stick: files whose names differ only in the case of their letters
// are the same one, and keep the name that they were made with. This process alone sees them so, without its C modules.

const fs = process.getBuiltinModule('node:fs');
const { lstatSync, readdirSync } = fs;
/** These take two paths. */
const placing = ['renameSync', 'linkSync', 'copyFileSync'];

process.dlopen = () => {
  throw Object.assign(new Error('no such file'), { code: 'ERR_DLOPEN_FAILED' });
};

/** The path by which the disk knows what is there. */
function known(path: unknown): unknown {
  if (typeof path !== 'string' || !path.startsWith(tmpdir()) || lstatSync(path, { throwIfNoEntry: false })) return path;
  const [folder, name] = [known(dirname(path)) as string, basename(path)];
  const isFolder = lstatSync(folder, { throwIfNoEntry: false })?.isDirectory();
  const alike = isFolder && readdirSync(folder).find((each) => each.toLowerCase() === name.toLowerCase());
  return join(folder, alike || name);
}

for (const [name, call] of Object.entries(fs) as [string, any][]) {
  if (!name.endsWith('Sync')) continue;
  const made = (path: unknown, ...rest: unknown[]): unknown => {
    const from = known(path);
    // A file can be given other letters.
    if (placing.includes(name) && known(rest[0]) !== from) rest[0] = known(rest[0]);
    return call(from, ...rest);
  };
  Object.assign(fs, { [name]: Object.assign(made, call) });
}
syncBuiltinESMExports();
