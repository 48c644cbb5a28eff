import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { TaskQueue } from '../../common/task-queue.ts';
import { BrowserProcess } from '../../desktop/app/shell/browser-process.ts';
import type { DevToolsPipe } from '../../desktop/app/shell/devtools-pipe.ts';
import { findBrowser } from '../../desktop/app/shell/find-browser.ts';
import { localeForNames } from '../../desktop/app/shell/locale-for-names.ts';
import { removeTemporary } from '../../desktop/app/shell/run-folder.ts';
import { drawMedia, type MediaOrder } from './media-page.ts';
import type { Picture } from './picture.ts';

/** How many files are drawn at once. */
const mostPages = 3;
const idleSeconds = 10;

const usual = { filmSecond: 2, soundSeconds: 300, soundBytes: 16 * 1024 * 1024, waveColor: '#8db9f2' };

interface Running {
  pipe: DevToolsPipe;
  /** Rejects the running file, by the session of its page. */
  lose: Map<string, () => void>;
  end(): void;
}

/**
 * Decodes films and sounds with the system's browser, headless and in its sandbox. The browser ends when it is idle.
 */
export class MediaBrowser {
  readonly #limits: { seconds: number; megabytes: number };
  readonly #locale = localeForNames();
  readonly #queues = Array.from({ length: mostPages }, () => new TaskQueue());
  #running: Running | undefined;
  #asked = 0;
  #drawn = 0;
  #idle: NodeJS.Timeout | undefined;

  constructor(limits: { seconds: number; megabytes: number }) {
    this.#limits = limits;
  }

  async draw(path: string, edge: number): Promise<Picture> {
    clearTimeout(this.#idle);
    const queue = this.#queues[this.#asked++ % mostPages]!;
    try {
      return await queue.run(() => this.#drawNow(path, { ...usual, edge }));
    } finally {
      if (++this.#drawn === this.#asked) this.#idle = setTimeout(() => this.close(), idleSeconds * 1000).unref();
    }
  }

  close(): void {
    this.#running?.end();
    this.#running = undefined;
  }

  #start(locale: Record<string, string>): Running {
    const program = findBrowser();
    if (!program) throw new Error('Nothing on this system can draw films and sounds.');
    const profile = mkdtempSync(join(tmpdir(), 'orvik-media-'));
    // No network, since some media files are playlists of URLs.
    const options = { program, profile, headless: true, hosts: 'none', mostMegabytes: this.#limits.megabytes } as const;
    const browser = new BrowserProcess(options, 'about:blank', [], locale);
    const end = (): void => {
      browser.kill();
      removeTemporary(profile);
    };
    process.once('exit', end);
    const lose = new Map<string, () => void>();
    browser.pipe.on('Inspector.targetCrashed', (_, session) => lose.get(session)?.());
    const running = { pipe: browser.pipe, lose, end: () => browser.kill() };
    void browser.ended.then(() => {
      process.off('exit', end);
      end();
      if (this.#running === running) this.#running = undefined;
    });
    return running;
  }

  /** Opens a new page for each file. */
  async #drawNow(path: string, order: MediaOrder): Promise<Picture> {
    const locale = await this.#locale;
    const { pipe, lose } = (this.#running ??= this.#start(locale));
    const { targetId } = await pipe.send('Target.createTarget', { url: 'about:blank' });
    const { sessionId } = await pipe.send('Target.attachToTarget', { targetId, flatten: true });
    const lost = Promise.withResolvers<never>();
    lose.set(sessionId, () => lost.reject(new Error('Drawing the picture took too much time or memory.')));
    const late = setTimeout(lose.get(sessionId)!, this.#limits.seconds * 1000);
    try {
      return await Promise.race([drawIn(pipe, sessionId, path, order), lost.promise]);
    } finally {
      clearTimeout(late);
      lose.delete(sessionId);
      pipe.tell('Target.closeTarget', { targetId });
    }
  }
}

async function drawIn(pipe: DevToolsPipe, session: string, path: string, order: MediaOrder): Promise<Picture> {
  await pipe.send('Inspector.enable', {}, session);
  const field = `Object.assign(document.createElement('input'), { type: 'file' })`;
  const { objectId } = (await pipe.send('Runtime.evaluate', { expression: field }, session))['result'];
  await pipe.send('DOM.setFileInputFiles', { files: [path], objectId }, session);
  const call = { objectId, functionDeclaration: drawMedia.toString(), arguments: [{ value: order }] };
  const { result } = await pipe.send(
    'Runtime.callFunctionOn',
    { ...call, awaitPromise: true, returnByValue: true },
    session,
  );
  // Don't trust the page, which a malicious file may have taken over: accept nothing but a picture.
  const [start, type] = /^data:image\/(jpeg|png);base64,/.exec(String(result.value)) ?? [];
  if (!start) throw new Error('The browser found no picture.');
  return { type: type === 'png' ? 'png' : 'jpg', bytes: Buffer.from(result.value.slice(start.length), 'base64') };
}
