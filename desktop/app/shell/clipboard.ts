import type { Answers } from './answers.ts';
import { outputOf } from './processes.ts';
import { X11Clipboard } from './x11-clipboard.ts';

const macRead = `ObjC.import('AppKit');
  const found = $.NSPasteboard.generalPasteboard.readObjectsForClassesOptions($([$.NSURL]), $());
  JSON.stringify((found.js ?? []).filter((url) => url.isFileURL).map((url) => url.path.js))`;
const macWrite = `ObjC.import('AppKit');
  function run(paths) {
    $.NSPasteboard.generalPasteboard.clearContents;
    $.NSPasteboard.generalPasteboard.writeObjects($(paths.map((path) => $.NSURL.fileURLWithPath(path))));
  }`;
const windowsRead = `[Console]::OutputEncoding = [Text.Encoding]::UTF8
  Get-Clipboard -Format FileDropList | ForEach-Object { $_.FullName }`;

const powerShell = (script: string, env?: Record<string, string>): Promise<string> =>
  outputOf('powershell', ['-NoProfile', '-Command', script], { env });

/** Stands in for the clipboard when there is no display. */
let own: string[] = [];
let x11: Promise<X11Clipboard> | undefined;

/** Files on the clipboard. Text and images go through the browser's own clipboard API. */
export const clipboardCalls: Answers<'readClipboardFiles' | 'writeClipboardFiles'> = {
  async readClipboardFiles() {
    if (process.platform === 'darwin')
      return JSON.parse(await outputOf('osascript', ['-l', 'JavaScript', '-e', macRead])) as string[];
    if (process.platform === 'win32') return (await powerShell(windowsRead)).split(/\r?\n/).filter((path) => path);
    if (!process.env['DISPLAY']) return own;
    return (await (x11 ??= X11Clipboard.connect())).read();
  },
  async writeClipboardFiles(paths) {
    if (process.platform === 'darwin') await outputOf('osascript', ['-l', 'JavaScript', '-e', macWrite, ...paths]);
    else if (process.platform === 'win32')
      // Passed by environment, so that nothing in a path is read as code.
      await powerShell('Set-Clipboard -LiteralPath ($env:PATHS -split "`n")', { PATHS: paths.join('\n') });
    else if (!process.env['DISPLAY']) own = paths;
    else await (await (x11 ??= X11Clipboard.connect())).write(paths);
  },
};
