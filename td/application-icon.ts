import { readdir, readFile, stat } from 'node:fs/promises';
import { join } from 'node:path';

const longestText = 1024 * 1024;

/** Reads a small text file. A downloaded application may have a pipe or a huge file in its place. */
async function textOf(path: string): Promise<string> {
  const facts = await stat(path).catch(() => undefined);
  return facts?.isFile() && facts.size <= longestText ? await readFile(path, 'utf8').catch(() => '') : '';
}

/** The icon file of a macOS application, which is a folder; nothing for other folders. */
export async function applicationIcon(folder: string): Promise<string | undefined> {
  if (!folder.endsWith('.app')) return undefined;
  const about = await textOf(join(folder, 'Contents/Info.plist'));
  const named = /<key>CFBundleIconFile<\/key>\s*<string>([^<]+)<\/string>/.exec(about)?.[1]?.replace(/\.icns$/, '');
  const resources = join(folder, 'Contents/Resources');
  const icons = (await readdir(resources).catch(() => [])).filter((name) => name.endsWith('.icns'));
  const own = icons.find((name) => name === `${named}.icns`) ?? icons[0];
  return own && join(resources, own);
}
