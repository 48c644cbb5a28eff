import { noteEnd } from './changes.ts';

/** The start or the end of one run of the back end. */
export interface RunEvent {
  /** Eight hexadecimal digits, the same at the start and at the end. */
  runId: string;
  args: string[];
  start: boolean;
  /** Null at the start; at the end -1 when the child left none. */
  exitCode: number | null;
  signal: string | null;
  pid: number;
  error: boolean;
}

let listener: ((event: RunEvent) => void) | undefined;

/** Installs the one listener that hears every run. */
export function setRunListener(heard: ((event: RunEvent) => void) | undefined): void {
  listener = heard;
}

function tell(event: RunEvent): void {
  try {
    listener?.(event);
  } catch (error) {
    console.error('A listener for back-end runs failed:', error); // The run itself has done nothing wrong.
  }
}

/** Announces a run; the returned function announces its end, without a result when the child never came to one. */
export function announceRun(
  args: string[],
): (end?: { code: number | null; signal: string | null; pid: number }) => void {
  const runId = crypto.getRandomValues(new Uint32Array(1))[0]!.toString(16).padStart(8, '0');
  tell({ runId, args, start: true, exitCode: null, signal: null, pid: -1, error: false });
  return (end) => {
    noteEnd(args);
    const exitCode = end?.code ?? -1;
    tell({
      runId,
      args,
      start: false,
      exitCode,
      signal: end?.signal ?? null,
      pid: end?.pid || -1,
      error: exitCode !== 0,
    });
  };
}
