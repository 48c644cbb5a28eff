import assert from 'node:assert/strict';
import { test } from 'node:test';
import { ProtoCmdDescribeVersion, ProtoVersion, ProtoVersionItem } from './protoapi.ts';
import { readInParts } from './read-in-parts.ts';

/** A large version. */
function reply(): Uint8Array {
  const [whole, half] = [new ProtoCmdDescribeVersion(), new ProtoVersion()];
  half.setMessage('First');
  for (let i = 0; i < 8000; i++) {
    const item = new ProtoVersionItem();
    item.setPath(`assets/textures/albedo_${String(i).padStart(5, '0')}.png`);
    item.setHash('0123456789abcdef'.repeat(2));
    half.getItemsMap().set(item.getPath(), item);
  }
  whole.setVersion(half);
  return whole.serializeBinary();
}

test('a large reply is the same in parts as in one piece, however deep its bulk lies', () => {
  const bytes = reply();
  const work = readInParts(ProtoCmdDescribeVersion, bytes);
  let steps = 0;
  let step = work.next();
  for (; !step.done; step = work.next()) steps++;
  assert.deepEqual(step.value.toObject(), ProtoCmdDescribeVersion.deserializeBinary(bytes).toObject());
  assert.ok(steps > 2, `${steps} steps`);
  assert.throws(() => [...readInParts(ProtoCmdDescribeVersion, bytes.subarray(0, -1))], RangeError);
});
