import type { HostToWindow } from '../shared/channels.ts';
import type { AppWindow, Rect } from '../shell/app-window.ts';
import type { DesktopShell } from '../shell/desktop-shell.ts';
import { sendTo, type MessageHandlers, type RequestHandlers } from './channels.ts';
import type { HostContext } from './host-context.ts';

/** Path equality as the system sees it. */
export function samePath(a: string, b: string, platform: string = process.platform): boolean {
  const [first, second] = [a, b].map((path) => path.replaceAll('\\', '/').replace(/\/+$/, ''));
  return platform === 'win32' ? first!.toLowerCase() === second!.toLowerCase() : first === second;
}

export function workspaceLink(dir: string): string {
  return `#/workspace?cwd=${encodeURIComponent(dir)}&forceReload=${Date.now()}`;
}

/** Where new windows go and what the last one leaves behind. */
export interface Placement {
  place(focused: AppWindow | undefined, isFirst: boolean): Promise<Partial<Rect>>;
  save(bounds: Rect): void;
}

/** The program's open windows: what each shows, which had the focus last, and how new ones come up. */
export class HostWindows {
  readonly #context: HostContext;
  readonly #shell: DesktopShell;
  readonly #placement: Placement;
  readonly #windowWorkspaces = new Map<number, string>();
  readonly #windowLastFocused = new Map<number, number>();

  constructor(context: HostContext, shell: DesktopShell, placement: Placement) {
    this.#context = context;
    this.#shell = shell;
    this.#placement = placement;
  }

  get handlers(): Pick<MessageHandlers & RequestHandlers, 'window-workspace' | 'create-new-window'> {
    return {
      'window-workspace': ({ id }, folder) => void this.#windowWorkspaces.set(id, folder),
      'create-new-window': (_, link) => void this.createNewWindow(link),
    };
  }

  readonly sendToAll = <C extends keyof HostToWindow>(channel: C, ...payload: HostToWindow[C]): void => {
    for (const window of this.#shell.windows) sendTo(window, channel, ...payload);
  };

  /** The focused window, else the first open one, else a new one. */
  getFirstWindow(): AppWindow {
    return this.#shell.focusedWindow ?? this.#shell.windows[0] ?? this.createNewWindow();
  }

  createNewWindow(link?: string): AppWindow {
    const { scriptMode } = this.#context;
    const { focusedWindow, windows } = this.#shell;
    const window = this.#shell.open({
      route: link,
      bounds: this.#placement.place(focusedWindow, windows.length === 0),
      args: scriptMode ? [`--orvik-script=${scriptMode.scriptPath}`] : [],
    });
    window.on('focus', () => this.#windowLastFocused.set(window.id, Date.now()));
    window.once('closed', () => {
      if (!scriptMode && window.bounds) this.#placement.save(window.bounds);
      this.#windowWorkspaces.delete(window.id);
      this.#windowLastFocused.delete(window.id);
    });
    return window;
  }

  /** Brings the window that shows a workspace to the front, or opens one. */
  async openWorkspaceWindow(dir: string, link: string): Promise<void> {
    const showing = this.#shell.windows.filter(({ id }) => samePath(this.#windowWorkspaces.get(id) ?? '', dir));
    const lastFocused = ({ id }: AppWindow): number => this.#windowLastFocused.get(id) ?? 0;
    const latest = showing.toSorted((a, b) => lastFocused(b) - lastFocused(a))[0];
    const target = showing.find(({ focused }) => focused) ?? latest ?? this.createNewWindow(link);
    await target.focus();
  }
}
