import { accessSync, constants, existsSync, readFileSync } from 'node:fs';
import { delimiter, join } from 'node:path';

const names = {
  // Ubuntu's "chromium-browser" only starts a snap, Fedora's is the real one.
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
  // A browser in a snap can't read the program's pages, nor keep anything in its folder.
  return (env['PATH'] ?? '').split(delimiter).filter((folder) => !folder.startsWith('/snap/'));
}

function canRun(path: string): boolean {
  try {
    accessSync(path, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}

/** The browser that CHROME_PATH names, else the first of this system that can draw our windows, or nothing. */
export function findBrowser(env: NodeJS.ProcessEnv = process.env): string | undefined {
  if (env['CHROME_PATH'] && canRun(env['CHROME_PATH'])) return env['CHROME_PATH'];
  const folders = places(process.platform, env).filter((folder) => folder);
  const candidates = names[process.platform as keyof typeof names] ?? names.linux;
  return candidates.flatMap((name) => folders.map((folder) => join(folder!, name))).find(canRun);
}

/** Says what to do where there is none. */
export function browserAdvice(): string {
  const system = existsSync('/etc/os-release') ? readFileSync('/etc/os-release', 'utf8') : '';
  // Ubuntu's package of that name only fetches a snap.
  const what = /^ID=debian$/m.test(system)
    ? 'run "sudo apt install chromium"'
    : `install Chromium, Chrome or Edge${process.platform === 'linux' ? ' (not as a snap)' : ''}`;
  return `Orvik needs a browser that draws its windows: ${what}, then try again.`;
}

// Started on its own, it tells the set-up scripts whether there is one.
if (import.meta.main) {
  const browser = findBrowser();
  console.log(browser ?? browserAdvice());
  if (!browser) process.exitCode = 1;
}
