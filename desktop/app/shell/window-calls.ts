import type { Answers } from './answers.ts';
import type { AppWindow } from './app-window.ts';
import { chooseFolder } from './dialogs.ts';

type WindowCall =
  | 'windowState'
  | 'minimize'
  | 'toggleMaximize'
  | 'toggleFullscreen'
  | 'closeWindow'
  | 'setOpacity'
  | 'setAlwaysOnTop'
  | 'moveWindowBy'
  | 'openDevTools'
  | 'editCommand'
  | 'showOpenDialog';

/** Calls with which a page handles its own window. */
export function windowCalls(window: AppWindow): Answers<WindowCall> {
  const toggle = async (state: 'maximized' | 'fullscreen'): Promise<void> => {
    const { windowState } = await window.frame();
    await window.setFrame({ windowState: windowState === state ? 'normal' : state });
  };
  let [opacity, alwaysOnTop] = [1, false];
  let place = Promise.resolve({ left: 0, top: 0, at: 0 });
  return {
    async windowState() {
      const { windowState } = await window.frame();
      return {
        minimized: windowState === 'minimized',
        maximized: windowState === 'maximized',
        fullscreen: windowState === 'fullscreen',
        focused: window.focused,
        alwaysOnTop,
        opacity,
        canSetOpacity: !!window.onDisplay,
        canStayOnTop: !!window.onDisplay,
      };
    },
    minimize: () => window.setFrame({ windowState: 'minimized' }),
    toggleMaximize: () => toggle('maximized'),
    toggleFullscreen: () => toggle('fullscreen'),
    closeWindow: () => window.close(),
    async setOpacity(value) {
      opacity = value;
      await window.onDisplay?.display.setOpacity(window.onDisplay.id, value);
    },
    async setAlwaysOnTop(on) {
      alwaysOnTop = on;
      await window.onDisplay?.display.setAbove(window.onDisplay.id, on);
    },
    moveWindowBy(dx, dy) {
      // The system lags behind a drag: within one, our own last position is the true one.
      place = place.then(async (last) => {
        const frame = Date.now() - last.at < 500 ? last : await window.frame();
        if ('windowState' in frame && frame.windowState !== 'normal') await window.setFrame({ windowState: 'normal' });
        const next = { left: frame.left + dx, top: frame.top + dy };
        await window.setFrame(next);
        return { ...next, at: Date.now() };
      });
      const moved = place.then(() => {});
      place = place.catch(() => ({ left: 0, top: 0, at: 0 }));
      return moved;
    },
    openDevTools: () => window.openDevTools(),
    async editCommand(command) {
      await window.command('Input.dispatchKeyEvent', { type: 'keyDown', commands: [command] });
    },
    showOpenDialog: chooseFolder,
  };
}
