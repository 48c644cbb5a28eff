import { spawn, type ChildProcess } from 'node:child_process';
import { readFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import type { DaemonServerInfo } from '../shared/channels.ts';
import { removeTemporary } from '../shell/run-folder.ts';
import type { SendToAll } from './channels.ts';
import { getErrorMessage } from './host-files.ts';
import type { HostLog } from './host-log.ts';

const pollInterval = 100;

interface Needs {
  /** The daemon's program file. */
  program: string;
  log: Pick<HostLog, 'logToRenderer'>;
  sendToAll: SendToAll;
}

/** The process that renders thumbnails and serves them over HTTP on a local port, which it writes into a file. */
export class ThumbnailDaemon {
  readonly #needs: Needs;
  #process: ChildProcess | undefined;
  #info: DaemonServerInfo | null = null;

  constructor(needs: Needs) {
    this.#needs = needs;
  }

  get thumbnailDaemonServerInfo(): DaemonServerInfo | null {
    return this.#info;
  }

  async start(): Promise<void> {
    const { program, log } = this.#needs;
    this.kill();
    this.#info = null;
    const file = join(tmpdir(), `td-${Math.random().toString(36).slice(2)}.json`);
    // On Windows a detached one would open a console window, and stay when this process is killed.
    const daemon = spawn(program, ['--port', '0'], { detached: process.platform !== 'win32' });
    this.#process = daemon;
    const ended = (): void => {
      if (this.#process === daemon) this.#process = undefined;
    };
    daemon.once('error', ({ message, code }: NodeJS.ErrnoException) => {
      // Fine in a clone of the repository, where it may not be built.
      if (code === 'ENOENT') log.logToRenderer('logger', 'log', `There are no thumbnails: ${program} is missing`);
      else log.logToRenderer('logger', 'error', `thumbnail-daemon: ${message}`);
      ended();
    });
    daemon.once('exit', ended);
    daemon.stderr.on('data', (text: Buffer) => {
      log.logToRenderer('logger', 'error', `thumbnail-daemon: ${text.toString()}`);
      process.stdout.write(text);
    });
    daemon.stdout.on('data', (text: Buffer) => console.log(text.toString()));
    daemon.stdin.on('error', () => {}); // it has ended already
    daemon.stdin.end(file);
    const info = await this.#readInfo(file, daemon);
    removeTemporary(file);
    if (!info) return;
    this.#info = info;
    if (info.port) this.#needs.sendToAll('set-td-serverinfo', info);
  }

  kill(): void {
    this.#process?.kill();
    this.#process = undefined;
  }

  /** Waits for the daemon's file as long as the daemon runs. JSON.parse also fails while it is half written. */
  async #readInfo(file: string, daemon: ChildProcess): Promise<DaemonServerInfo | undefined> {
    while (this.#process === daemon) {
      try {
        return JSON.parse(readFileSync(file, 'utf8')) as DaemonServerInfo;
      } catch (error) {
        if (!(error instanceof SyntaxError) && (error as NodeJS.ErrnoException).code !== 'ENOENT') {
          console.log('error accessing thumbnail daemon file:', getErrorMessage(error));
          return undefined;
        }
      }
      await sleep(pollInterval);
    }
    return undefined;
  }
}
