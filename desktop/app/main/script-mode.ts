import { renameSync, writeFileSync } from 'node:fs';
import { resolve } from 'node:path';
import { readFlagValue } from './command-line.ts';
import { getErrorMessage } from './host-files.ts';

/** An unattended run of one script. */
export interface ScriptModeOptions {
  scriptPath: string;
  outPath: string;
  timeoutMs: number;
}

export const ScriptExitCode = { Passed: 0, Failed: 1, CouldNotRun: 2 } as const;
export type ScriptExitCode = (typeof ScriptExitCode)[keyof typeof ScriptExitCode];

export const DEFAULT_RUN_TIMEOUT_MS = 300_000;

export function readScriptModeOptions(argv: string[]): ScriptModeOptions | null {
  const script = readFlagValue(argv, '--script');
  if (!script) return null;
  const scriptPath = resolve(script);
  return {
    scriptPath,
    outPath: resolve(readFlagValue(argv, '--script-out') || `${scriptPath}.result.json`),
    timeoutMs: Number(readFlagValue(argv, '--script-timeout')) || DEFAULT_RUN_TIMEOUT_MS,
  };
}

export function describeScriptMode({ scriptPath, outPath, timeoutMs }: ScriptModeOptions): string {
  return `[orvik] script mode: ${scriptPath} -> ${outPath} (timeout ${timeoutMs}ms, window hidden)`;
}

/** Writes by rename, so that the result file is never incomplete. */
export function writeResult(outPath: string, result: object): void {
  try {
    writeFileSync(`${outPath}.partial`, JSON.stringify(result, null, 2));
    renameSync(`${outPath}.partial`, outPath);
  } catch (error) {
    console.error(`[orvik] failed to write script result to ${outPath}: ${getErrorMessage(error)}`);
  }
}

/** The fields of a window's report that are used here. */
type Verdict = { abortReason?: unknown; passed?: unknown };

export function exitCodeOf({ abortReason, passed }: Verdict): ScriptExitCode {
  if (abortReason) return ScriptExitCode.CouldNotRun;
  return passed === true ? ScriptExitCode.Passed : ScriptExitCode.Failed;
}

/** `setTimeout` fires at once for delays above 2^31 - 1 ms. */
const longestTimer = 2 ** 31 - 1;

function atTime(end: number, ring: () => void): void {
  const left = end - Date.now();
  if (left <= longestTimer) setTimeout(ring, left).unref();
  else setTimeout(() => atTime(end, ring), longestTimer).unref();
}

export interface ScriptRun {
  /** Takes the window's result. */
  finish(result: object): void;
  /** Ends a run that can't have a result any more. */
  abort(abortReason: string): void;
}

/** Waits for the window's result, but no longer than the run may take; whichever comes first ends the program. */
export function registerScriptModeHandlers(
  { scriptPath, outPath, timeoutMs }: ScriptModeOptions,
  exitWith: (code: ScriptExitCode) => void,
): ScriptRun {
  let finished = false;
  const finish = (result: object): void => {
    if (finished) return;
    finished = true;
    writeResult(outPath, result);
    exitWith(exitCodeOf(result));
  };
  const abort = (abortReason: string, totalMs = Math.round(performance.now())): void =>
    finish({ name: scriptPath, passed: false, abortReason, bootToReadyMs: 0, totalMs, steps: [] });
  const late =
    `runTimedOut: no result within ${timeoutMs}ms. ` + 'The app is most likely blocked on a dialog nothing can answer.';
  atTime(Date.now() + timeoutMs, () => abort(late, timeoutMs));
  return { finish, abort: (abortReason) => abort(abortReason) };
}
