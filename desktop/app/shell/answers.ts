import type { HostCallName, HostCalls } from '../shared/bridge.ts';

/** Functions that answer page calls. Pages always await them, so an answer may take its time. */
export type Answers<N extends HostCallName = HostCallName> = {
  [K in N]: (...args: Parameters<HostCalls[K]>) => ReturnType<HostCalls[K]> | Promise<ReturnType<HostCalls[K]>>;
};

/** The same for calls that a page may also make synchronously. */
export type SyncAnswers<N extends HostCallName> = Pick<HostCalls, N>;
