import type { HostCallName } from '../shared/bridge.ts';
import type { Answers } from './answers.ts';
import type { AppWindow } from './app-window.ts';
import { copyCalls } from './copy-or-move.ts';
import { fileCalls, longFileCalls } from './files.ts';
import { openCalls } from './os-open.ts';
import { windowCalls } from './window-calls.ts';

/** Everything that the page of a window may ask of this system. */
export function allCalls(window: AppWindow): Partial<Answers<HostCallName>> {
  return { ...fileCalls, ...longFileCalls, ...openCalls, ...copyCalls, ...windowCalls(window) };
}
