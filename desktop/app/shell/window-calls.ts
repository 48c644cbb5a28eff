import type { Answers } from './answers.ts';
import type { AppWindow } from './app-window.ts';
import { chooseFolder } from './dialogs.ts';

type WindowCall =
  | 'windowState'
  | 'minimize'
  | 'toggleMaximize'
  | 'toggleFullscreen'
  | 'closeWindow'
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
  return {
    async windowState() {
      const { windowState } = await window.frame();
      return {
        minimized: windowState === 'minimized',
        maximized: windowState === 'maximized',
        fullscreen: windowState === 'fullscreen',
        focused: window.focused,
        alwaysOnTop: false,
        opacity: 1,
        canSetOpacity: false,
        canStayOnTop: false,
      };
    },
    minimize: () => window.setFrame({ windowState: 'minimized' }),
    toggleMaximize: () => toggle('maximized'),
    toggleFullscreen: () => toggle('fullscreen'),
    closeWindow: () => window.close(),
    async moveWindowBy(dx, dy) {
      const { left, top } = await window.frame();
      await window.setFrame({ left: left + dx, top: top + dy });
    },
    openDevTools: () => window.openDevTools(),
    async editCommand(command) {
      await window.command('Input.dispatchKeyEvent', { type: 'keyDown', commands: [command] });
    },
    showOpenDialog: chooseFolder,
  };
}
