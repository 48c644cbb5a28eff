// The last messages that the user was shown. A program that runs commands by name reads here why one stopped.

export const UserMessageKind = { Error: 'error', Info: 'info' } as const;
export type UserMessageKind = (typeof UserMessageKind)[keyof typeof UserMessageKind];

export interface UserMessage {
  kind: UserMessageKind;
  text: string;
  seq: number;
}

const LIMIT = 50;
let messages: UserMessage[] = [];
let nextSeq = 1;
let listener: ((message: UserMessage) => void) | undefined;

/** Installs the one listener that hears every message. */
export function setMessageListener(heard: typeof listener): void {
  listener = heard;
}

export function recordUserMessage(kind: UserMessageKind, text: string): void {
  const message = { kind, text, seq: nextSeq++ };
  messages = [...messages, message].slice(-LIMIT);
  listener?.(message);
}

/** The number that the next message will get. */
export function currentMessageSeq(): number {
  return nextSeq;
}

export function messagesSince(seq: number): UserMessage[] {
  return messages.filter((message) => message.seq >= seq);
}
