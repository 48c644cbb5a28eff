import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { applicationData } from '../../../common/application-data.ts';

type Environment = Record<string, string | undefined>;

/** Parses `user-dirs.dirs`, in which Linux desktops name localized folders such as "$HOME/Bilder". */
export function parseUserDirs(text: string, home: string): Record<string, string> {
  const folders: Record<string, string> = {};
  for (const [, name, place] of text.matchAll(/^\s*XDG_(\w+)_DIR="((?:\$HOME|\/).*)"\s*$/gm))
    folders[name!.toLowerCase()] = place!.replace(/\\(.)/g, '$1').replace(/^\$HOME\/?/, home + '/');
  return folders;
}

/** Where the person keeps documents, pictures and so on. */
export function specialFolders(
  home: string,
  env: Environment,
  platform: string = process.platform,
): Record<string, string> {
  const at = (name: string) => join(home, name);
  const folders: Record<string, string> = {
    home,
    desktop: at('Desktop'),
    documents: at('Documents'),
    downloads: at('Downloads'),
    pictures: at('Pictures'),
    music: at('Music'),
    videos: at(platform === 'darwin' ? 'Movies' : 'Videos'),
  };
  if (platform !== 'linux') return folders;
  try {
    const moved = parseUserDirs(
      readFileSync(join(applicationData(home, env, platform), 'user-dirs.dirs'), 'utf8'),
      home,
    );
    return { ...folders, ...moved, downloads: moved['download'] ?? folders['downloads']! };
  } catch {
    return folders; // no such file: the default names apply
  }
}
