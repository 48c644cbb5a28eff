import type { AppWindow } from './app-window.ts';
import { outputOf } from './processes.ts';

export type Zoom = 'in' | 'out' | 'reset';

/** Key codes for zooming in, out and back. */
const x11Keys = { in: 86, out: 82, reset: 19 };
const windowsKeys = { in: '{ADD}', out: '{SUBTRACT}', reset: '0' };
const macKeys = {
  in: { key: '=', code: 'Equal', nativeVirtualKeyCode: 24 },
  out: { key: '-', code: 'Minus', nativeVirtualKeyCode: 27 },
  reset: { key: '0', code: 'Digit0', nativeVirtualKeyCode: 29 },
};

/**
 * Zooms the focused window by simulated key presses: the DevTools protocol has no command for the browser's own zoom.
 */
export async function zoom(window: AppWindow, way: Zoom): Promise<void> {
  if (window.onDisplay) await window.onDisplay.display.pressWithControl(x11Keys[way]);
  else if (process.platform === 'win32')
    await outputOf('powershell', [
      '-NoProfile',
      '-Command',
      `(New-Object -ComObject WScript.Shell).SendKeys('^${windowsKeys[way]}')`,
    ]);
  else if (process.platform === 'darwin') {
    const command = 4;
    for (const type of ['rawKeyDown', 'keyUp'])
      await window.command('Input.dispatchKeyEvent', { type, modifiers: command, ...macKeys[way] });
  } else throw new Error("Zooming from the menu isn't possible on this display: use Ctrl and the plus or minus key.");
}
