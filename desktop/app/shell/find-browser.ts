import { accessSync, constants, existsSync, readFileSync, realpathSync, statSync } from 'node:fs';
import { basename, delimiter, join } from 'node:path';

const names = {
  linux: ['chromium', 'google-chrome-stable', 'google-chrome', 'microsoft-edge-stable', 'chromium-browser'],
  darwin: ['Chromium', 'Google Chrome', 'Microsoft Edge'].map((name) => `${name}.app/Contents/MacOS/${name}`),
  win32: ['Chromium\\Application\\chrome.exe', 'Google\\Chrome\\Application\\chrome.exe'].concat(
    'Microsoft\\Edge\\Application\\msedge.exe',
  ),
};

/** Folders below which each system keeps its browsers. */
function places(platform: string, env: NodeJS.ProcessEnv): (string | undefined)[] {
  if (platform === 'darwin') return ['/Applications', join(env['HOME'] ?? '/', 'Applications')];
  if (platform === 'win32') return [env['LOCALAPPDATA'], env['PROGRAMFILES'], env['PROGRAMFILES(X86)']];
  return (env['PATH'] ?? '').split(delimiter);
}

function canRun(path: string): boolean {
  try {
    accessSync(path, constants.X_OK);
    return statSync(path).isFile();
  } catch {
    return false;
  }
}

/**
 * Whether a program is a link or a script that starts a snap, as Ubuntu's "chromium-browser" is. A browser in a snap
 * can't read the program's pages, nor keep anything in its folder.
 */
function isSnap(path: string): boolean {
  if (basename(realpathSync(path)) === 'snap') return true;
  return statSync(path).size < 100_000 && readFileSync(path, 'latin1').includes('/snap/');
}

/** The browser that CHROME_PATH names, else the first of this system that can draw our windows, or nothing. */
export function findBrowser(env: NodeJS.ProcessEnv = process.env): string | undefined {
  if (env['CHROME_PATH'] && canRun(env['CHROME_PATH'])) return env['CHROME_PATH'];
  const folders = places(process.platform, env).filter((folder) => folder);
  const candidates = names[process.platform as keyof typeof names] ?? names.linux;
  return candidates
    .flatMap((name) => folders.map((folder) => join(folder!, name)))
    .find((path) => canRun(path) && !isSnap(path));
}

/** Says what to do where there is none. */
export function browserAdvice(): string {
  const system = existsSync('/etc/os-release') ? readFileSync('/etc/os-release', 'utf8') : '';
  // Ubuntu's package of that name only fetches a snap.
  const what = /^ID=debian$/m.test(system)
    ? 'run "sudo apt install chromium chromium-l10n"'
    : `install Chromium, Chrome or Edge${process.platform === 'linux' ? ' (not as a snap)' : ''}`;
  return `Orvik needs a browser that draws its windows: ${what}, then try again.`;
}

// Started on its own, it tells the set-up scripts whether there is one.
if (import.meta.main) {
  const browser = findBrowser();
  console.log(browser ?? browserAdvice());
  if (!browser) process.exitCode = 1;
}
