import type { OpenDialogOptions } from '../shared/bridge.ts';
import { localeForNames } from './locale-for-names.ts';
import { isNotInstalled, launch, runProcess } from './processes.ts';

/** Quotes a text for AppleScript and PowerShell. */
const appleText = (text: string): string => `"${text.replace(/[\\"]/g, '\\$&')}"`;
const powerShellText = (text: string): string => `'${text.replace(/['‘’‚‛]/g, '$&$&')}'`;

/** Prepares a dialog of Windows, which would open behind our windows: they belong to the browser. */
const inFront = `Add-Type -AssemblyName System.Windows.Forms
      $front = New-Object System.Windows.Forms.Form -Property @{ TopMost = $true }`;

type Program = [command: string, ...args: string[]];

/** The programs that can ask for a folder here, best first. */
function folderChoosers({ title = 'Choose a folder', defaultPath = '' }: OpenDialogOptions): Program[] {
  if (process.platform === 'darwin') {
    const start = defaultPath ? ` default location (POSIX file ${appleText(defaultPath)})` : '';
    return [['osascript', '-e', `POSIX path of (choose folder with prompt ${appleText(title)}${start})`]];
  }
  if (process.platform === 'win32') {
    const script = `${inFront}
      $dialog = New-Object System.Windows.Forms.FolderBrowserDialog
      $dialog.Description = ${powerShellText(title)}
      $dialog.SelectedPath = ${powerShellText(defaultPath)}
      if ($dialog.ShowDialog($front) -ne 'OK') { exit 1 }
      [Console]::OutputEncoding = [Text.Encoding]::UTF8
      $dialog.SelectedPath`;
    return [['powershell', '-NoProfile', '-STA', '-Command', script]];
  }
  return [
    ['zenity', '--file-selection', '--directory', `--title=${title}`, `--filename=${defaultPath}/`],
    ['kdialog', '--title', title, '--getexistingdirectory', defaultPath || '.'],
  ];
}

/** Runs the first of these programs that is installed; nothing when the person cancelled. */
async function askWith(programs: Program[]): Promise<string | undefined> {
  const env = await localeForNames();
  for (const [command, ...args] of programs) {
    try {
      const { code, stdout } = await runProcess(command, args, 1024 * 1024, { env });
      return code === 0 ? new TextDecoder().decode(stdout).replace(/\r?\n$/, '') : undefined;
    } catch (error) {
      if (!isNotInstalled(error)) throw error;
    }
  }
  throw Object.assign(new Error('This system has no dialog for choosing a folder.'), { code: 'ENOSYS' });
}

/** Asks for a folder in a dialog of the system. Fails with the code "ENOSYS" where there is none. */
export async function chooseFolder(options: OpenDialogOptions): Promise<string[] | null> {
  const path = await askWith(folderChoosers(options));
  return path ? [path.length > 1 ? path.replace(/\/$/, '') : path] : null;
}

/** The programs that can show a warning here, best first. */
function warners(title: string, message: string): Program[] {
  if (process.platform === 'darwin') {
    const dialog = `display dialog ${appleText(message)} with title ${appleText(title)}`;
    return [['osascript', '-e', `${dialog} buttons {"OK"} with icon caution`]];
  }
  if (process.platform === 'win32') {
    const script = `${inFront}
      [void][System.Windows.Forms.MessageBox]::Show($front, ${powerShellText(message)}, ${powerShellText(title)}, 'OK', 'Warning')`;
    return [['powershell', '-NoProfile', '-Command', script]];
  }
  return [
    ['zenity', '--warning', '--no-markup', `--title=${title}`, `--text=${message}`],
    ['kdialog', '--title', title, '--sorry', message],
    ['xmessage', '-center', message],
  ];
}

/** Shows a warning of the system's own. Waits for it on Windows alone, where it would end with this process. */
export async function showWarning(title: string, message: string): Promise<void> {
  for (const [command, ...args] of warners(title, message)) {
    try {
      if (process.platform === 'win32') await runProcess(command, args, 1024 * 1024);
      else await launch(command, args);
      return;
    } catch (error) {
      if (!isNotInstalled(error)) throw error;
    }
  }
}
