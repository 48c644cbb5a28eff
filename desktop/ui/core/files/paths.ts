// The program's own form of a path: "/" between segments on every system, none at the end except on a root.
import { host } from '../system/host.ts';
import { type ParsedPath, type PathRules, posixRules, windowsRules } from './path-rules.ts';

const onWindows = () => host().boot.platform === 'win32';
/** The system's own rules, for paths that leave the program. */
export const systemRules = (): PathRules => (onWindows() ? windowsRules : posixRules);

/** The separator as this system writes it. */
export const sep = (): string => systemRules().sep;

/** What a path in normal form never holds; spares most paths the full treatment. */
const unusual = /\\|\/\/|(?:^|\/)\.\.?(?:\/|$)|\/$|^[A-Za-z]:(?!\/)/;

/** For paths that come from the disk or lead to it: outside Windows, a backslash in a name is a sign like any other. */
export function tidyPath(path: string): string {
  if (path === '.') return '';
  if (path === '' || !unusual.test(path)) return path;
  const normal = systemRules().normalize(path);
  return withoutEnd(onWindows() ? normal.replaceAll('\\', '/') : normal);
}

/** For paths of which nobody knows on what system they were written: every backslash separates. */
export function normalizePath(path: string): string {
  return withoutEnd(tidyPath(path).replaceAll('\\', '/'));
}

function withoutEnd(path: string): string {
  const isRoot = onWindows() ? path.length <= 3 : path === '/';
  return path.endsWith('/') && !isRoot ? path.slice(0, -1) : path;
}

export function toNativePath(path: string): string {
  return onWindows() ? path.replaceAll('/', '\\') : path;
}

export function joinPath(...pieces: string[]): string {
  const joined = pieces.filter(Boolean).join('/');
  if (joined && !unusual.test(joined)) return joined;
  return tidyPath(systemRules().join(...pieces));
}

export function parentPath(path: string): string {
  return tidyPath(systemRules().dirname(path));
}

/** Whether a path is the folder or lies in it. A neighbour whose name only begins the same lies outside. */
export function isInFolder(path: string, folder: string): boolean {
  return path === folder || path.startsWith(folder.endsWith('/') ? folder : `${folder}/`);
}

export function resolvePath(...pieces: string[]): string {
  return tidyPath(systemRules().resolve(host().boot.cwd, ...pieces));
}

export function relativePath(from: string, to: string): string {
  return tidyPath(systemRules().relative(host().boot.cwd, from, to));
}

/** The extension with its dot, in lower case. */
export function extnameLower(path: string): string {
  return systemRules().extname(path).toLowerCase();
}

/** The extension as the file-type tables know it: lower case, no dot. */
export function extensionOf(path: string): string {
  return extnameLower(path).slice(1);
}

export function parsePath(path: string): ParsedPath {
  return systemRules().parse(path);
}

export function basename(path: string): string {
  return systemRules().basename(path);
}

/** The form in which folders are compared and serve as keys. */
export function canonicalPath(path: string): string {
  return path.replace(/^[A-Z](?=:)/, (drive) => drive.toLowerCase()).replace(/[\\/]+/g, '/');
}
