import { fstatSync, openSync, readSync } from 'node:fs';
import os from 'node:os';
import type { DiskPath } from '../../disk-names.ts';
import { eachPiece, readFlags, withFile } from '../disk/digest.ts';
import { statsAt } from '../disk/files.ts';
import { diskTime } from '../disk/stamps.ts';

const block = 512;

/** When the machine was started, by the clock that says `now`. */
export const machineStart = (now = Date.now()): number => now - os.uptime() * 1000;

/**
 * Whether a file is what a power cut has left of another one. Workspace files aren't fsynced: a new one can then be empty,
 * end early, or have zeros in place of what never reached the disk. `folder` is that of the store.
 */
export function isCutOff(folder: string, path: DiskPath, whole: string): boolean {
  const [stats, all] = [statsAt(path), statsAt(whole)];
  if (!stats?.isFile() || !all?.isFile()) return false;
  // What was saved since the machine was started is somebody's work.
  return stats.ctimeMs < machineStart(diskTime(folder)) && stats.size <= all.size && isPart(path, whole);
}

/** Whether a file is like another one, except that some of its blocks are missing or end in zeros. */
function isPart(path: DiskPath, whole: string): boolean {
  return withFile(openSync(path, readFlags), (file) =>
    withFile(openSync(whole, readFlags), (from) => {
      let isAlike = true;
      let lacks = fstatSync(file).size < fstatSync(from).size;
      eachPiece(file, (piece, start) => {
        const other = Buffer.alloc(piece.length);
        readSync(from, other, 0, piece.length, start);
        for (let at = 0; isAlike && at < piece.length; at += block) {
          const [found, own] = [piece, other].map((each) => each.subarray(at, at + block)) as [Buffer, Buffer];
          if (found.equals(own)) continue;
          const end = found.findLastIndex(Boolean) + 1;
          isAlike = found.subarray(0, end).equals(own.subarray(0, end));
          lacks = true;
        }
      });
      return isAlike && lacks;
    }),
  );
}
