import { LogSeverity, type LogRecord } from '../shared/log-record.ts';
import type { SendToAll } from './channels.ts';

const severities: Record<string, LogSeverity> = { warn: LogSeverity.Warning, error: LogSeverity.Error };

/** Far more than a person reads; the oldest records make room. */
const recordLimit = 20_000;

/** Every line of the host since its start, also on its way to the windows. */
export class HostLog {
  readonly loggerOutput: LogRecord[] = [];
  readonly #sendToAll: SendToAll;
  #loggerOutputForward = false;
  #isForwardingLogToRenderer = false;

  constructor(sendToAll: SendToAll) {
    this.#sendToAll = sendToAll;
  }

  /** The first window is there: from now on windows hear each record as it comes. */
  startForwarding(): void {
    this.#loggerOutputForward = true;
  }

  /** Records whatever this process writes to its output and its error output, then lets it pass. */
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
    // Sending can write a line of its own, which must not be sent in turn.
    if (!this.#loggerOutputForward || this.#isForwardingLogToRenderer) return;
    this.#isForwardingLogToRenderer = true;
    try {
      this.#sendToAll(channel, record);
    } finally {
      this.#isForwardingLogToRenderer = false;
    }
  }
}
