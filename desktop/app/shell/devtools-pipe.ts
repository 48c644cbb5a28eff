import type { Readable, Writable } from 'node:stream';

// Parameters and results of the protocol, which aren't typed here.
export type Json = Record<string, any>;
type Listener = (params: Json, sessionId: string) => void;

/** Chromium's DevTools protocol over `--remote-debugging-pipe`: JSON messages that end with a zero byte. */
export class DevToolsPipe {
  readonly #output: Writable;
  readonly #waiting = new Map<number, { resolve(result: Json): void; reject(error: Error): void }>();
  readonly #listeners = new Map<string, Listener[]>();
  #lastId = 0;
  #open = true;

  constructor(output: Writable, input: Readable) {
    this.#output = output;
    // EPIPE: handled when `input` ends.
    output.on('error', () => {});
    let parts: Buffer[] = [];
    input.on('data', (data: Buffer) => {
      for (let end; (end = data.indexOf(0)) >= 0; data = data.subarray(end + 1)) {
        parts.push(data.subarray(0, end));
        const message = parts.length > 1 ? Buffer.concat(parts) : parts[0]!;
        parts = [];
        this.#receive(JSON.parse(message.toString()) as Json);
      }
      if (data.length) parts.push(data);
    });
    input.once('close', () => this.#end());
  }

  /** Sends a command; the answer rejects when the browser refuses it or has gone. */
  send(method: string, params: Json = {}, sessionId?: string): Promise<Json> {
    if (!this.#open) return Promise.reject(new Error('The browser has closed.'));
    return new Promise((resolve, reject) => {
      this.#waiting.set(this.#write(method, params, sessionId), { resolve, reject });
    });
  }

  /** Sends a command whose answer nobody needs. */
  tell(method: string, params: Json, sessionId?: string): void {
    if (this.#open) this.#write(method, params, sessionId);
  }

  on(method: string, listener: Listener): void {
    this.#listeners.set(method, [...(this.#listeners.get(method) ?? []), listener]);
  }

  #write(method: string, params: Json, sessionId?: string): number {
    const id = ++this.#lastId;
    this.#output.write(`${JSON.stringify({ id, method, params, sessionId })}\0`);
    return id;
  }

  #receive({ id, method, params, result, error, sessionId }: Json): void {
    if (method) {
      for (const listener of this.#listeners.get(method) ?? []) listener(params, sessionId);
      return;
    }
    const waiting = this.#waiting.get(id);
    this.#waiting.delete(id);
    if (error) waiting?.reject(new Error(error.message));
    else waiting?.resolve(result);
  }

  #end(): void {
    this.#open = false;
    for (const { reject } of this.#waiting.values()) reject(new Error('The browser has closed.'));
    this.#waiting.clear();
  }
}
