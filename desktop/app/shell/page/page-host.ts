/// <reference lib="dom" />
import type { OpenDialogOptions, PageHost, ProcessListener } from '../../shared/bridge.ts';
import type { HostMessage, PageSetup, WireAnswer, WireBytes, WireError, WireFile, WireProcessEnd } from '../wire.ts';
import { addEdges } from './edges.ts';
import { teachManners } from './manners.ts';

declare global {
  /** Given to every frame by the browser; a message without the secret is ignored. */
  var __toHost: ((message: string) => void) | undefined;
  /** The host's way in. Objects that it asks for by number are returned. */
  var __fromHost: ((message: string) => unknown) | undefined;
}

interface Helpers {
  teachManners: typeof teachManners;
  addEdges: typeof addEdges;
}

/**
 * Builds the page's side of the bridge. The host sends this function's own text into the page, before the page's
 * first script: it can use nothing but its arguments and the browser.
 */
function installPageHost(
  { boot, secret, page, syncAddress, developer, frameless, foretold }: PageSetup,
  helpers: Helpers,
): void {
  // The program's page has no frames. One that a text has brought in could reach all around it: it goes before it runs.
  if (window !== window.top) return frameElement?.remove();
  if (location.href.split(/[?#]/)[0] !== page) return;
  const toHost = globalThis.__toHost!;
  delete globalThis.__toHost;

  // What was meant for a page before this one finds nobody here.
  let lastNumber = Math.trunc(performance.timeOrigin);
  const waiting = new Map<number, { resolve(value: unknown): void; reject(error: Error): void }>();
  const processes = new Map<number, ProcessListener>();
  const objects = new Map<number, object>();
  const channels = new Map<string, Set<(...payload: unknown[]) => void>>();
  const unheard = new Map<string, unknown[][]>();

  const textOf = (method: string, args: unknown[]): string => {
    // JSON would turn an argument that was left out into null.
    const given = args.slice(0, args.findLastIndex((argument) => argument !== undefined) + 1);
    return JSON.stringify([method, ...given]);
  };
  const message = (answer: number, method: string, args: unknown[]): string =>
    `${secret}[${answer},${textOf(method, args).slice(1)}`;
  const tell = (method: string, ...args: unknown[]): void => toHost(message(0, method, args));
  /** The browser holds the page while it takes a message, so a large one goes in parts. */
  const largestPart = 2 ** 18;
  const send = async (number: number, text: string): Promise<void> => {
    if (text.length <= largestPart) return toHost(text);
    for (let at = secret.length; at < text.length; at += largestPart) {
      tell('part', number, text.slice(at, at + largestPart));
      await new Promise((resolve) => setTimeout(resolve));
    }
    tell('whole', number);
  };

  /** All questions so far, until the page does more than ask. */
  const asked = new Set<string>();
  let isOnlyAsking = foretold !== undefined;
  const foresee = (method: string, args: unknown[]): WireAnswer | undefined => {
    // What the program is told or tells changes no file.
    if (!isOnlyAsking || method === 'invoke') return undefined;
    if (foretold!.methods.includes(method) && Date.now() < foretold!.until) {
      const question = textOf(method, args);
      asked.add(question);
      return foretold!.answers[question];
    }
    isOnlyAsking = false;
    tell('asked', [...asked]);
    return undefined;
  };

  const failure = ({ message, ...details }: WireError): Error => Object.assign(new Error(message), details);
  const ask = (method: string, ...args: unknown[]): Promise<unknown> =>
    new Promise((resolve, reject) => {
      const known = foresee(method, args);
      if (known) return 'error' in known ? reject(failure(known.error)) : resolve((known as { value: unknown }).value);
      waiting.set(++lastNumber, { resolve, reject });
      return void send(lastNumber, message(lastNumber, method, args));
    });

  const load = (type: 'blob' | 'text', { file, temporary }: WireFile): Promise<unknown> =>
    new Promise((resolve, reject) => {
      const request = new XMLHttpRequest();
      request.responseType = type;
      request.onload = () => resolve(request.response);
      request.onerror = () => reject(new Error(`Can't read ${file}`));
      request.onloadend = () => temporary && tell('taken', file);
      request.open('GET', file);
      request.send();
    });
  const bytes = async (wire: WireBytes): Promise<Uint8Array<ArrayBuffer>> => {
    if (!('file' in wire)) return Uint8Array.from(atob(wire.base64), (char) => char.charCodeAt(0));
    const blob = (await load('blob', wire)) as Blob;
    // Taken at once, a large one would hold the page. Each part goes to its place; copies would fill the memory for long.
    const reader = blob.stream().getReader({ mode: 'byob' });
    let buffer = new ArrayBuffer(blob.size);
    for (let at = 0; at < blob.size;) {
      const { value, done } = await reader.read(new Uint8Array(buffer, at));
      if (done) throw new Error(`Couldn't read all of ${wire.file}`);
      buffer = value.buffer;
      at += value.length;
    }
    return new Uint8Array(buffer);
  };

  const requestSync = (method: string, address: string, body?: string): string => {
    const request = new XMLHttpRequest();
    request.open(method, address, false);
    request.send(body);
    return request.responseText;
  };
  const askSync = (method: string, ...args: unknown[]): unknown => {
    const answer = foresee(method, args) ?? JSON.parse(requestSync('POST', syncAddress, message(0, method, args)));
    if ('error' in answer) throw failure(answer.error);
    if (!('file' in answer)) return answer.value;
    const text = requestSync('GET', answer.file);
    tell('taken', answer.file);
    return JSON.parse(text);
  };

  const takeAnswer = (number: number, answer: WireAnswer): void => {
    const { resolve, reject } = waiting.get(number) ?? {};
    waiting.delete(number);
    if (!resolve || !reject) return;
    if ('error' in answer) reject(failure(answer.error));
    else if ('file' in answer) load('text', answer).then((text) => resolve(JSON.parse(text as string)), reject);
    else resolve(answer.value);
  };
  const takeProcessEvent = (number: number, event: keyof ProcessListener, value: unknown): void => {
    const listener = processes.get(number);
    if (event === 'end' || event === 'failed') processes.delete(number);
    if (event === 'failed') listener?.failed(failure(value as WireError));
    else (listener?.[event] as ((value: unknown) => void) | undefined)?.(value);
  };
  const deliver = (listener: (...payload: unknown[]) => void, payload: unknown[]): void => {
    try {
      listener(...payload);
    } catch (error) {
      reportError(error); // the other listeners still hear it
    }
  };
  globalThis.__fromHost = (text) => {
    const news = JSON.parse(text) as HostMessage | { object: number };
    if ('object' in news) return objects.get(news.object);
    if ('answer' in news) takeAnswer(news.answer, news);
    else if ('process' in news) takeProcessEvent(news.process, news.event, news.value);
    else if (channels.has(news.channel))
      for (const listener of channels.get(news.channel)!) deliver(listener, news.payload);
    else if (news.keep) unheard.set(news.channel, [...(unheard.get(news.channel) ?? []), news.payload]);
    return undefined;
  };

  /** Lets the host work on an object of this page while `work` runs. */
  const lend = async <T>(object: object, work: (number: number) => Promise<T>): Promise<T> => {
    const number = ++lastNumber;
    objects.set(number, object);
    try {
      return await work(number);
    } finally {
      objects.delete(number);
    }
  };
  const pathOfFile = (file: unknown): Promise<string> =>
    lend(file as File, (number) => ask('pathOfFile', number) as Promise<string>);

  const base64 = async (blob: Blob): Promise<string> => {
    const reader = new FileReader();
    await new Promise((resolve) => {
      reader.onload = resolve;
      reader.readAsDataURL(blob);
    });
    return (reader.result as string).split(',')[1]!;
  };
  const copyText = async (text: string): Promise<void> => {
    try {
      await navigator.clipboard.writeText(text);
    } catch {
      // The browser refuses while the window is in the background; the old way still works there.
      const field = Object.assign(document.createElement('textarea'), { value: text });
      document.body.append(field);
      field.select();
      const copied = document.execCommand('copy');
      field.remove();
      if (!copied) throw new Error('The clipboard is not available.');
    }
  };
  const chooseFiles = ({ properties = [], filters = [] }: OpenDialogOptions): Promise<string[] | null> =>
    new Promise((resolve, reject) => {
      const input = document.createElement('input');
      const accept = filters.flatMap(({ extensions }) => extensions.map((one) => `.${one}`));
      input.type = 'file';
      input.multiple = properties.includes('multiSelections');
      input.accept = accept.includes('.*') ? '' : accept.join();
      input.oncancel = () => resolve(null);
      input.onchange = () => resolve(Promise.all([...input.files!].map(pathOfFile)));
      // The browser opens its dialog for a person's click only; the host can stand in for one.
      lend(input, (number) => ask('click', number)).catch(reject);
    });
  const beep = (): void => {
    const audio = new AudioContext();
    const tone = new OscillatorNode(audio, { frequency: 660 });
    tone.connect(new GainNode(audio, { gain: 0.2 })).connect(audio.destination);
    tone.onended = () => void audio.close();
    tone.start();
    tone.stop(audio.currentTime + 0.15);
  };
  /** Calls that the browser answers better than the host. */
  const own: Record<string, (...args: never[]) => unknown> = {
    readClipboardText: () => navigator.clipboard.readText(),
    writeClipboardText: copyText,
    async readClipboardImage() {
      const picture = (await navigator.clipboard.read()).find((item) => item.types.includes('image/png'));
      return picture ? base64(await picture.getType('image/png')) : null;
    },
    beep,
    showOpenDialog: (options: OpenDialogOptions) =>
      options.properties?.includes('openDirectory') ? ask('showOpenDialog', options) : chooseFiles(options),
  };

  let dragged: File[] = [];
  const host: PageHost = {
    boot,
    call: (async (name: string, ...args: never[]) =>
      name in own ? own[name]!(...args) : ask(name, ...args)) as PageHost['call'],
    callSync: askSync as PageHost['callSync'],
    readFile: async (path) => bytes((await ask('readFile', path)) as WireBytes),
    async run(command, args, limit, options) {
      const end = (await ask('run', command, args, limit, options)) as WireProcessEnd;
      const [stdout, stderr] = await Promise.all([bytes(end.stdout), bytes(end.stderr)]);
      return { ...end, stdout, stderr };
    },
    start(command, args, listener, options) {
      const number = ++lastNumber;
      let pid = 0;
      processes.set(number, listener);
      ask('start', number, command, args, options).then(
        (id) => (pid = id as number),
        (error) => {
          processes.delete(number);
          listener.failed(error);
        },
      );
      return {
        get pid() {
          return pid;
        },
        kill: (signal) => tell('kill', number, signal),
      };
    },
    send: (channel, ...payload) => tell('invoke', channel, ...payload),
    invoke: (channel, ...payload) => ask('invoke', channel, ...payload),
    sendSync: (channel, ...payload) => askSync('invoke', channel, ...payload),
    on(channel, listener) {
      const listeners = channels.get(channel) ?? new Set();
      channels.set(channel, listeners.add(listener));
      for (const payload of unheard.get(channel) ?? []) queueMicrotask(() => deliver(listener, payload));
      unheard.delete(channel);
      return () => void listeners.delete(listener);
    },
    async prepareDrag(paths) {
      const input = Object.assign(document.createElement('input'), { type: 'file', multiple: true });
      dragged = [];
      await lend(input, (number) => ask('fillInput', number, paths));
      dragged = [...input.files!];
    },
    attachDrag(transfer) {
      const { items } = transfer as DataTransfer;
      for (const file of dragged) items.add(file);
      // The program's own windows see no files in a drag that a page began, but they see this.
      if (dragged.length) items.add('1', 'application/x-window-files');
    },
    pathOfFile,
  };
  globalThis.__pageHost = host;

  const reportFocus = (): void => tell('focus', document.hasFocus());
  addEventListener('focus', reportFocus);
  addEventListener('blur', reportFocus);
  const reportBounds = (): void => tell('bounds', screenX, screenY, outerWidth, outerHeight);
  addEventListener('resize', reportBounds);
  addEventListener('pagehide', reportBounds);
  const openOutside = (address: string): void => tell('openExternal', address);
  helpers.teachManners({ mac: boot.platform === 'darwin', developer, openOutside });
  if (frameless) helpers.addEdges(frameless, (...bounds) => tell('place', ...bounds));
  tell('loaded');
  reportFocus();
}

/** The script that a page runs before its own. */
export function pageScript(setup: PageSetup): string {
  const helpers = `{ teachManners: ${teachManners.toString()}, addEdges: ${addEdges.toString()} }`;
  return `(${installPageHost.toString()})(${JSON.stringify(setup)}, ${helpers})`;
}
