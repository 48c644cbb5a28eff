import { StatusFlag } from '../../backend/index.ts';

const { WdAdded, WdDeleted, WdModified, StageAdded, StageDeleted, StageModified } = StatusFlag;

const inWorkdir = [WdAdded, WdDeleted, WdModified];
const inStage = [StageAdded, StageDeleted, StageModified];

/** Moves each group of bits that is touched to the other side, as a whole: which bits of it were set says nothing there. */
function move(status: number, from: readonly number[], to: readonly number[]): number {
  return from.reduce((moved, group, i) => (status & group ? (moved & ~group) | to[i]! : moved), status);
}

/** What becomes of the status of a file when it is staged. */
export const stagedStatus = (status: number): number => move(status, inWorkdir, inStage);

export const unstagedStatus = (status: number): number => move(status, inStage, inWorkdir);
