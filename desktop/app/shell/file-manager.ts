import type { Answers } from './answers.ts';
import { outputOf } from './processes.ts';

/** Paths are passed by environment, so that nothing in them is read as code. */
const windowsScript = `Add-Type -AssemblyName Microsoft.VisualBasic
  $ErrorActionPreference = 'Stop'
  foreach ($path in $env:PATHS -split "\`n") {
    $kind = if (Test-Path -LiteralPath $path -PathType Container) { 'Directory' } else { 'File' }
    $target = Join-Path $env:FOLDER (Split-Path -Leaf $path)
    [Microsoft.VisualBasic.FileIO.FileSystem]::"$env:VERB$kind"($path, $target, 'AllDialogs', 'DoNothing')
  }`;

const macScript = (verb: string): string => `on run argv
  set target to POSIX file (item 1 of argv) as alias
  set found to {}
  repeat with path in rest of argv
    set end of found to POSIX file path as alias
  end repeat
  tell application "Finder" to ${verb} found to target
end run`;

/** Copies and moves through the system's file manager, with its own progress and questions. */
export const fileManagerCalls: Answers<'copyOrMove'> = {
  async copyOrMove(copy, paths, folder) {
    if (process.platform === 'win32')
      await outputOf('powershell', ['-NoProfile', '-STA', '-Command', windowsScript], {
        env: { PATHS: paths.join('\n'), FOLDER: folder, VERB: copy ? 'Copy' : 'Move' },
      });
    else if (process.platform === 'darwin')
      await outputOf('osascript', ['-e', macScript(copy ? 'duplicate' : 'move'), folder, ...paths]);
    else throw Object.assign(new Error('This system has no file manager that can copy files.'), { code: 'ENOSYS' });
  },
};
