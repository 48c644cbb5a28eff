import { LogSeverity, type LogRecord } from '../shared/log-record.ts';
import type { SendToAll } from './channels.ts';

const severities: Record<string, LogSeverity> = { warn: LogSeverity.Warning, error: LogSeverity.Error };

/** The oldest records are dropped. */
const recordLimit = 20_000;

/** Keeps the host's log lines, and forwards them to the windows. */
export class HostLog {
  readonly loggerOutput: LogRecord[] = [];
  readonly #sendToAll: SendToAll;
  #loggerOutputForward = false;
  #isForwardingLogToRenderer = false;

  constructor(sendToAll: SendToAll) {
    this.#sendToAll = sendToAll;
  }

  /** Call this once there is a window. */
  startForwarding(): void {
    this.#loggerOutputForward = true;
  }

  /** Also logs whatever this process writes to stdout and stderr. */
  captureOutput(streams: NodeJS.WriteStream[] = [process.stdout, process.stderr]): void {
    for (const stream of streams) {
      const write = stream.write.bind(stream) as (...args: unknown[]) => boolean;
      stream.write = (chunk: unknown, ...rest: unknown[]) => {
        this.logToRenderer('logger', 'log', chunk);
        return write(chunk, ...rest);
      };
    }
  }

  logToRenderer(channel: 'logger', kind: string, message: unknown): void {
    const record: LogRecord = {
      timestamp: Date.now(),
      loggerName: 'main',
      severity: severities[kind] ?? LogSeverity.Normal,
      message: message instanceof Uint8Array ? new TextDecoder().decode(message) : String(message),
    };
    this.loggerOutput.push(record);
    if (this.loggerOutput.length > recordLimit) this.loggerOutput.shift();
    // Sending may log a line itself, which would recurse.
    if (!this.#loggerOutputForward || this.#isForwardingLogToRenderer) return;
    this.#isForwardingLogToRenderer = true;
    try {
      this.#sendToAll(channel, record);
    } finally {
      this.#isForwardingLogToRenderer = false;
    }
  }
}
