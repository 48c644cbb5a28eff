import type { ProcessOptions } from '../../../app/shared/bridge.ts';
import { host } from './host.ts';

export interface CollectedRun {
  stdout: Uint8Array;
  stderr: Uint8Array;
  exitcode: number;
}

const OUTPUT_LIMIT = 512 * 1024 * 1024;

export interface Ended extends Omit<CollectedRun, 'exitcode'> {
  code: number | null;
  signal: string | null;
}

/** Runs a program that the signal can kill. Its output is taken as text. */
export function runUntilCancelled(
  exe: string,
  args: string[],
  options: ProcessOptions,
  cancel: AbortSignal,
): Promise<Ended> {
  return new Promise((resolve, reject) => {
    const output = { stdout: '', stderr: '' };
    const kill = (): void => {
      console.debug(`kill ${exe} ${args.join(',')} (pid:${child.pid})`);
      child.kill();
    };
    const child = host().start(
      exe,
      args,
      {
        stdout: (text) => void (output.stdout += text),
        stderr: (text) => void (output.stderr += text),
        end: ({ code, signal }) => {
          cancel.removeEventListener('abort', kill);
          const bytes = new TextEncoder();
          resolve({ code, signal, stdout: bytes.encode(output.stdout), stderr: bytes.encode(output.stderr) });
        },
        failed: reject,
      },
      options,
    );
    if (cancel.aborted) kill();
    else cancel.addEventListener('abort', kill, { once: true });
  });
}

/** Runs a program to its end; fails with what it wrote on its error output when it doesn't end well. */
export async function spawnCollect(
  exe: string,
  args: string[],
  input?: string,
  options: ProcessOptions = {},
  cancel?: AbortSignal,
): Promise<CollectedRun> {
  const settings = { ...options, input: input ?? options.input };
  const { code, signal, stdout, stderr } = cancel
    ? await runUntilCancelled(exe, args, settings, cancel)
    : await host().run(exe, args, OUTPUT_LIMIT, settings);
  if (code !== 0) throw new Error(new TextDecoder().decode(stderr) || String(code ?? signal));
  return { stdout, stderr, exitcode: code };
}
