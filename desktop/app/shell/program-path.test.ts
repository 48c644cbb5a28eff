import assert from 'node:assert/strict';
import { test } from 'node:test';
import { programPath } from './program-path.ts';

test('on Windows a program is never looked for in the working folder', () => {
  const files = ['powershell.exe', 'art\\reg.exe', 'C:\\Windows\\System32\\reg.exe', 'D:\\Tools\\code.cmd'];
  const windows = { platform: 'win32', env: { PATH: '.;art;;D:\\Tools', SystemRoot: 'C:\\Windows' } } as const;
  const found = (command: string): string => programPath(command, windows, (path) => files.includes(path));
  assert.equal(found('reg'), 'C:\\Windows\\System32\\reg.exe');
  assert.equal(found('powershell'), 'C:\\Windows\\System32\\powershell.exe');
  assert.equal(found('code.cmd'), 'D:\\Tools\\code.cmd');
  assert.equal(found('C:\\Orvik\\orvik.exe'), 'C:\\Orvik\\orvik.exe');
  assert.equal(programPath('xdg-open', { platform: 'linux', env: {} }), 'xdg-open');
});
