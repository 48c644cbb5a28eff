import assert from 'node:assert/strict';
import { setTimeout as sleep } from 'node:timers/promises';
import { isDeepStrictEqual } from 'node:util';

/** Waits until something is as wanted. A busy machine is slow, and only a real fault should end a test. */
export async function until<T>(find: () => T | Promise<T>, wanted: T, complaint?: string): Promise<void> {
  const end = Date.now() + 120_000;
  for (;;) {
    const found = await find();
    if (isDeepStrictEqual(found, wanted)) return;
    if (Date.now() > end) assert.deepEqual(found, wanted, complaint);
    await sleep(50);
  }
}
