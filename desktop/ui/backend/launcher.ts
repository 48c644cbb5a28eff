/** How a program ended that was run to its end, with all that it wrote. */
export interface RunEnd {
  /** Null when a signal ended the program. */
  code: number | null;
  signal: string | null;
  pid: number;
  /** Belongs to whoever asked for the run, who may let go of its memory. */
  stdout: Uint8Array<ArrayBuffer>;
  stderr: Uint8Array;
  /** The stream that passed the limit, with the bytes received by then; the program was killed for it. */
  overflow?: { stream: 'stdout' | 'stderr'; received: number };
}

export interface RunListener {
  stdout(text: string): void;
  stderr(text: string): void;
  /** Called once, after the last text. */
  end(result: { code: number | null; signal: string | null; pid: number }): void;
  /** The program could not be started; `end` is not called then. */
  failed(error: Error): void;
}

export interface RunSettings {
  /** Variables laid over those of the program itself. */
  env?: Record<string, string>;
  /** Text for the child's standard input. A child that ends without reading it is no failure of the run. */
  input?: string;
  /** Whether the run ends with its window, as it would only tell something to it. Others go on to their end. */
  endsWithWindow?: boolean;
}

/** What this area needs of the system under it. The program plugs in its own road; a test, a small one of Node. */
export interface Launcher {
  /** As Node names it: "win32", "darwin", "linux". */
  readonly platform: string;
  /** The variable `PATH`. */
  readonly searchPath: string;

  /** Runs a program to its end; each output may hold `limit` bytes. Rejects when the program can't start. */
  run(command: string, args: string[], limit: number, settings: RunSettings): Promise<RunEnd>;
  /** Runs a program and hands over its output as it comes; no character is cut in two. */
  start(command: string, args: string[], listener: RunListener, settings: RunSettings): { kill(): void };

  /** The status of what a path names, links followed; rejects when there is nothing. */
  stat(path: string): Promise<{ isFile: boolean; mode: number }>;
  /** The text at the start of a file, up to `count` bytes. */
  readHead(path: string, count: number): Promise<string>;

  /** The system's own join, with its own separators. */
  joinNative(...parts: string[]): string;
  /** A path as seen from a folder: absolute ones stay as they are. */
  resolveNative(folder: string, path: string): string;
  /** The system's own join, but with forward slashes and without one at the end, as paths are kept and compared. */
  joinPath(...parts: string[]): string;
  basename(path: string): string;
  /** The extension with its dot, in lower case. */
  extnameLower(path: string): string;
}

let plugged: Launcher | undefined;

export function setLauncher(launcher: Launcher): void {
  plugged = launcher;
}

export function launcher(): Launcher {
  if (!plugged) throw new Error('The back end was called before setLauncher.');
  return plugged;
}
