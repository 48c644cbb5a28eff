import assert from 'node:assert/strict';
import { setTimeout as sleep } from 'node:timers/promises';
import { inspect, isDeepStrictEqual } from 'node:util';

/**
 * Waits until something is as wanted, and looks every `pause` milliseconds. A busy machine is slow, and only a real
 * fault should end a test.
 */
export async function until<T>(find: () => T | Promise<T>, wanted: T, pause = 50): Promise<void> {
  for (const end = Date.now() + 120_000; ; await sleep(pause)) {
    const found = await find();
    if (isDeepStrictEqual(found, wanted)) return;
    if (Date.now() > end)
      assert.fail(`After two minutes, "${find.toString()}" gives ${inspect(found)}, not ${inspect(wanted)}`);
  }
}
