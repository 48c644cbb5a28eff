import { installNodeHost } from '../../testing/node-host.ts';
import * as paths from './paths.ts';
import { toFileUrl } from './file-system.ts';
import { isProtectedPath } from './protected-paths.ts';

const {
  basename,
  canonicalPath,
  extensionOf,
  extnameLower,
  joinPath,
  normalizePath,
  parentPath,
  relativePath,
  toNativePath,
} = paths;

it('keeps paths in one form on Linux and macOS', () => {
  installNodeHost({ boot: { platform: 'linux', cwd: '/work' } });
  expect(['', '.', 'a/..', '/', '//x//y/', '/..', '../a/', '/a\\b', 'C:/'].map(normalizePath)).toEqual([
    '',
    '',
    '.',
    '/',
    '/x/y',
    '/',
    '../a',
    '/a/b',
    'C:',
  ]);
  expect([joinPath(), joinPath('a', '..'), joinPath('/a', '/b'), joinPath('/a/', 'b.png')]).toEqual([
    '',
    '',
    '/a/b',
    '/a/b.png',
  ]);
  expect(['/a', '/', 'a.png', ''].map(parentPath)).toEqual(['/', '/', '', '']);
  expect([relativePath('/a/b', '/a/b'), relativePath('/a/b', '/a/c/d')]).toEqual(['', '../c/d']);
  expect([toNativePath('/a/b'), paths.resolvePath('art'), paths.sep()]).toEqual(['/a/b', '/work/art', '/']);
  expect(['Shot.PNG', '.bashrc', 'Makefile', 'a.tar.GZ'].map(extensionOf)).toEqual(['png', '', '', 'gz']);
  expect(extnameLower('a.tar.GZ')).toBe('.gz');
  expect(basename('/a/b/')).toBe('b');
});

it('leads to a file whose name holds a backslash, and to no other', () => {
  installNodeHost({ boot: { platform: 'linux', cwd: '/work' } });
  const name = String.raw`back\slash.txt`;
  const path = joinPath('/work/', name);
  expect([path, basename(path), parentPath(path), relativePath('/work', path), paths.resolvePath(name)]).toEqual([
    `/work/${name}`,
    name,
    '/work',
    name,
    path,
  ]);
  expect(toFileUrl(path)).toBe('file:///work/back%5Cslash.txt');
});

it('keeps paths in one form on Windows', () => {
  installNodeHost({ boot: { platform: 'win32', cwd: 'C:\\work' } });
  expect(['C:\\', 'C:/', 'C:\\work\\', 'c:\\Foo\\..\\bar', '\\\\srv\\share\\', 'ab/'].map(normalizePath)).toEqual([
    'C:/',
    'C:/',
    'C:/work',
    'c:/bar',
    '//srv/share',
    'ab/',
  ]);
  expect([parentPath('C:/a'), joinPath('C:/a', '..'), joinPath('C:/work', 'a.png')]).toEqual([
    'C:/',
    'C:/',
    'C:/work/a.png',
  ]);
  expect([toNativePath('C:/work/a.png'), paths.resolvePath('art'), paths.sep()]).toEqual([
    'C:\\work\\a.png',
    'C:/work/art',
    '\\',
  ]);
});

it('compares folders by a key that knows neither backslashes nor the case of a drive', () => {
  expect(['C:\\Work\\\\Proj\\', 'd:/x', '/A//b'].map(canonicalPath)).toEqual(['c:/Work/Proj/', 'd:/x', '/A/b']);
});

it.each(['linux', 'win32'] as const)('protects the folders that hold everything (%s)', (platform) => {
  installNodeHost({ boot: { platform, home: '/home/Mira' } });
  const kept = ['C:', 'C:\\', 'c:/', 'D:', '/', '~', '/HOME/mira/', '/home/Mira/x/..', '/home/Mira/Desktop/'];
  expect(kept.filter((path) => !isProtectedPath(path))).toEqual([]);
  expect(['/home', '/home/Mira/Documents/art', 'C:/work', ''].filter(isProtectedPath)).toEqual([]);
});
