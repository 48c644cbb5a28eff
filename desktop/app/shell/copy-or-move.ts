import type { Answers } from './answers.ts';
import { outputOf } from './processes.ts';

/** Paths come in as data, so that nothing in them counts as code. */
const explorerScript = `
  [Console]::InputEncoding = [Text.Encoding]::UTF8
  $job = [Console]::In.ReadToEnd() | ConvertFrom-Json
  $target = (New-Object -ComObject Shell.Application).Namespace($job.folder)
  if (-not $target) { throw "No such folder: $($job.folder)" }
  foreach ($path in $job.paths) { if ($job.copy) { $target.CopyHere($path) } else { $target.MoveHere($path) } }`;

export const copyCalls: Answers<'copyOrMove'> = {
  async copyOrMove(copy, paths, folder) {
    if (process.platform !== 'win32') {
      const message = "This system's file manager can't ask questions.";
      throw Object.assign(new Error(message), { code: 'ENOSYS' });
    }
    const input = JSON.stringify({ copy, paths, folder });
    await outputOf('powershell', ['-NoProfile', '-STA', '-Command', explorerScript], { input });
  },
};
