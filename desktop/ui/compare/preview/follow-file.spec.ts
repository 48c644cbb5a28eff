import type { FileStatus } from '../../../app/shared/bridge.ts';
import { installNodeHost } from '../../testing/node-host.ts';
import { followFile } from './follow-file.ts';

it('tells of a saved file once it is whole, and of one that never holds still now and then', async () => {
  let file: FileStatus | undefined;
  const stat = (): FileStatus => {
    if (!file) throw new Error('There is no such file.');
    return file;
  };
  const save = (time: number): void => void (file = { size: 4, mtimeMs: time } as FileStatus);
  installNodeHost({ calls: { stat } });
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const look = () => vi.advanceTimersByTimeAsync(1000);
  const told: number[] = [];
  save(1);
  const end = followFile('/ship.log', (time) => told.push(time));
  await look();
  save(2);
  await look();
  expect(told).toEqual([]);
  await look();
  expect(told).toEqual([2]);
  file = undefined;
  await look();
  for (const time of [3, 4, 5, 6]) {
    save(time);
    await look();
  }
  expect(told).toEqual([2, 5]);
  end();
  await look();
  await look();
  expect(told).toEqual([2, 5]);
});
