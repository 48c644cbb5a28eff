import { spawn, type ChildProcess } from 'node:child_process';
import type { ProcessEnd, ProcessListener, ProcessOptions, RunningProcess } from '../shared/bridge.ts';
import { programPath } from './program-path.ts';

/**
 * Whether a program couldn't be started because it isn't installed. Where one folder of the search path is closed to the
 * person, the system says "EACCES" for it.
 */
export const isNotInstalled = (error: unknown): boolean =>
  ['ENOENT', 'EACCES'].includes((error as NodeJS.ErrnoException).code ?? '');

/**
 * Starts a program that waits for its input. On Windows it shares the console of this one, which nobody sees:
 * "windowsHide" would hide its windows too.
 */
export function startChild(command: string, args: string[], { cwd, env }: ProcessOptions = {}): ChildProcess {
  const child = spawn(programPath(command), args, { cwd, env: { ...process.env, ...env } });
  // EPIPE: the program ended without reading its input, which is fine.
  child.stdin!.on('error', () => {});
  return child;
}

/** Runs a program to its end and collects both outputs, each up to `limit` bytes. */
export function runProcess(
  command: string,
  args: string[],
  limit: number,
  options?: ProcessOptions,
): Promise<ProcessEnd> {
  const child = startChild(command, args, options);
  child.stdin!.end(options?.input);
  return outputsOf(child, limit);
}

/** Waits for a program's end and collects both outputs, each up to `limit` bytes. */
export function outputsOf(child: ChildProcess, limit: number): Promise<ProcessEnd> {
  return new Promise((resolve, reject) => {
    let overflow: ProcessEnd['overflow'];
    const collect = (stream: 'stdout' | 'stderr'): (() => Uint8Array<ArrayBuffer>) => {
      const chunks: Buffer[] = [];
      let received = 0;
      child[stream]!.on('data', (chunk: Buffer) => {
        received += chunk.length;
        if (received <= limit) chunks.push(chunk);
        else if (!overflow) {
          overflow = { stream, received };
          child.kill('SIGKILL');
        }
      });
      return () => new Uint8Array(Buffer.concat(chunks));
    };
    const [stdout, stderr] = [collect('stdout'), collect('stderr')];
    child.on('error', reject);
    child.once('close', (code, signal) => {
      resolve({ code, signal, pid: child.pid!, stdout: stdout(), stderr: stderr(), ...(overflow && { overflow }) });
    });
  });
}

/** Runs a program and hands its output over as it comes. */
export function startProcess(
  command: string,
  args: string[],
  listener: ProcessListener,
  options?: ProcessOptions,
): RunningProcess {
  const child = startChild(command, args, options);
  child.stdin!.end(options?.input);
  let failed = false;
  child.stdout!.setEncoding('utf8').on('data', (text: string) => listener.stdout?.(text));
  child.stderr!.setEncoding('utf8').on('data', (text: string) => listener.stderr?.(text));
  child.on('error', (error) => {
    failed = true;
    listener.failed(error);
  });
  child.once('close', (code, signal) => {
    if (!failed) listener.end({ code, signal, pid: child.pid! });
  });
  return { pid: child.pid ?? 0, kill: (signal) => void child.kill(signal as NodeJS.Signals) };
}

interface LaunchOptions extends ProcessOptions {
  /** For programs of Windows that read their command line in a way of their own: nothing is quoted. */
  windowsVerbatimArguments?: boolean;
}

/** Starts a detached program; fails only when it can't start. On Windows it gets no console, so PowerShell can't run. */
export async function launch(command: string, args: string[], options?: LaunchOptions): Promise<void> {
  await startApart(command, args, options);
}

/** Starts a program that may outlive this one. */
export function startApart(command: string, args: string[], options?: LaunchOptions): Promise<ChildProcess> {
  return new Promise((resolve, reject) => {
    const child = spawn(programPath(command), args, {
      cwd: options?.cwd,
      env: { ...process.env, ...options?.env },
      detached: true,
      windowsVerbatimArguments: options?.windowsVerbatimArguments,
      stdio: options?.input === undefined ? 'ignore' : ['pipe', 'ignore', 'ignore'],
    });
    child.stdin?.on('error', () => {}).end(options!.input);
    child.once('error', (error: NodeJS.ErrnoException) => {
      if (isNotInstalled(error) && !options?.cwd) error.message = `The program "${command}" is missing on this system.`;
      reject(error);
    });
    child.once('spawn', () => {
      child.unref();
      resolve(child);
    });
  });
}

/** The output of a program of the system, as text; fails with what it said on its error output. */
export async function outputOf(command: string, args: string[], options?: ProcessOptions): Promise<string> {
  const end = await runProcess(command, args, 64 * 1024 * 1024, options);
  if (end.code === 0) return Buffer.from(end.stdout).toString();
  throw new Error(Buffer.from(end.stderr).toString().trim() || `${command} ended with ${end.code ?? end.signal}`);
}
