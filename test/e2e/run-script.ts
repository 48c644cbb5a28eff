import assert from 'node:assert/strict';
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { ScriptRunResult } from '../../desktop/ui/core/script/script-runner.ts';
import { programEnv } from './program.ts';

const desktop = join(import.meta.dirname, '../../desktop');

/** A busy machine is slow, and only a real fault should end a test. */
const enough = { timeoutMs: 120_000, awaitTimeoutMs: 120_000 };

/**
 * Runs a case as a build server would: without a screen, judged by the exit code and the result file. The folder is
 * that of a program that has been through its first start.
 */
export async function runScript(
  folder: string,
  content: { name: string; vars?: object; steps: object[] },
  // Whoever waits gives up with Ctrl+C, `patience` milliseconds after the program has said that it runs the case.
  { args = [], env = {}, patience }: { args?: string[]; env?: Record<string, string>; patience?: number } = {},
): Promise<{ code: number | null; result: ScriptRunResult }> {
  const file = join(folder, 'case.json');
  const steps = content.steps.map((step) => ({ ...enough, ...step }));
  writeFileSync(file, JSON.stringify({ ...content, steps }));
  const program = spawn(join(desktop, 'start'), ['--script', file, ...args], {
    cwd: desktop,
    env: programEnv(folder, { env }),
    stdio: ['ignore', 'pipe', 'ignore'],
  });
  program.stdout.once('data', () => patience && setTimeout(() => program.kill('SIGINT'), patience));
  const [code] = (await once(program, 'close')) as [number | null];
  assert.equal(existsSync(`${file}.result.json.partial`), false);
  return { code, result: JSON.parse(readFileSync(`${file}.result.json`, 'utf8')) as ScriptRunResult };
}
