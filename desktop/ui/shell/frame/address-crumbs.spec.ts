import { addressCrumbs, type CrumbSurroundings } from './address-crumbs.ts';

const posix = { windows: false };
const windows = { windows: true };
const dropbox = { name: 'Dropbox Business', root: '/home/ann/Studio' };

it.each<[string, CrumbSurroundings, string]>([
  ['/', posix, '=/'],
  ['/home/ann', posix, 'home=/home ann=/home/ann'],
  ['C:/Users/ann', windows, 'C:=C:\\ Users=C:/Users ann=C:/Users/ann'],
  ['C:/', windows, 'C:=C:\\'],
  ['', windows, ''],
  ['//nas/art/sea', windows, 'nas/art=//nas/art sea=//nas/art/sea'],
  [
    '/home/ann/Studio/film/cut',
    { ...posix, dropbox },
    'Dropbox Business=/home/ann/Studio film=/home/ann/Studio/film cut=/home/ann/Studio/film/cut',
  ],
  ['/Users/ann/My Drive', { ...posix, googleDrive: '/Users/ann/My Drive' }, 'Google Drive=/Users/ann/My Drive'],
])('shows %s as crumbs', (path, surroundings, expected) => {
  const crumbs = addressCrumbs(path, surroundings).map((crumb) => `${crumb.label}=${crumb.path}`);
  expect(crumbs.join(' ')).toBe(expected);
});
