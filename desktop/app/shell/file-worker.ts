// The worker thread behind file-threads.ts.
import { parentPort } from 'node:worker_threads';
import { fileCalls, manyFilesCalls } from './files.ts';
import { wireError, type WireAnswer } from './wire.ts';

const calls = { ...fileCalls, ...manyFilesCalls } as Record<string, (...args: unknown[]) => unknown>;

parentPort!.on('message', ([name, args]: [string, unknown[]]) => {
  let answer: WireAnswer;
  try {
    answer = { value: calls[name]!(...args) };
  } catch (error) {
    answer = { error: wireError(error) };
  }
  parentPort!.postMessage(answer);
});
