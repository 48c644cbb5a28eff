import type { HostToWindow, WindowAsksHost, WindowAsksHostSync, WindowToHost } from '../shared/channels.ts';
import type { AppWindow } from '../shell/app-window.ts';

type Requests = WindowAsksHost & WindowAsksHostSync;

/** What the host does with the messages of a window, by channel. */
export type MessageHandlers = {
  [C in keyof WindowToHost]: (window: AppWindow, ...payload: WindowToHost[C]) => unknown;
};

/** What the host answers a window, by channel. */
export type RequestHandlers = {
  [C in keyof Requests]: (
    window: AppWindow,
    ...payload: Requests[C]['payload']
  ) => Requests[C]['answer'] | Promise<Requests[C]['answer']>;
};

export type SendToAll = <C extends keyof HostToWindow>(channel: C, ...payload: HostToWindow[C]) => void;

/** Sends a message to the window's present listeners. The shell would take any: it knows no channels of the program. */
export function sendTo<C extends keyof HostToWindow>(window: AppWindow, channel: C, ...payload: HostToWindow[C]): void {
  window.post(channel, ...payload);
}

/** Sends a message that waits until the window listens, such as a menu command to a window that is just opening. */
export function sendWhenHeard<C extends keyof HostToWindow>(
  window: AppWindow,
  channel: C,
  ...payload: HostToWindow[C]
): void {
  window.postWhenHeard(channel, ...payload);
}

type Handler = (window: AppWindow, ...payload: unknown[]) => unknown;

/** The handlers of all channels that windows may use. */
export class ChannelTable {
  readonly #handlers = new Map<string, Handler>();

  add(handlers: Partial<MessageHandlers & RequestHandlers>): void {
    for (const [channel, handler] of Object.entries(handlers)) this.#handlers.set(channel, handler as Handler);
  }

  answer(window: AppWindow, channel: string, payload: unknown[]): unknown {
    const handler = this.#handlers.get(channel);
    if (!handler) throw new Error(`The host doesn't know the channel "${channel}".`);
    return handler(window, ...payload);
  }
}
