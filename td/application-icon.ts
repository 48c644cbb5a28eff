import { readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';

/** The icon file of a macOS application, which is a folder; nothing for other folders. */
export async function applicationIcon(folder: string): Promise<string | undefined> {
  if (!folder.endsWith('.app')) return undefined;
  const about = await readFile(join(folder, 'Contents/Info.plist'), 'utf8').catch(() => '');
  const named = /<key>CFBundleIconFile<\/key>\s*<string>([^<]+)<\/string>/.exec(about)?.[1]?.replace(/\.icns$/, '');
  const resources = join(folder, 'Contents/Resources');
  const icons = (await readdir(resources).catch(() => [])).filter((name) => name.endsWith('.icns'));
  const own = icons.find((name) => name === `${named}.icns`) ?? icons[0];
  return own && join(resources, own);
}
