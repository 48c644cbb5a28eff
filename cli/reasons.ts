/** Why a command leaves a file alone: the number that the client reads, and words for a terminal. */
export const reasons = {
  showsNothing: [0, ''],
  notOnServer: [1, 'It could not be found. It may not exist, or may not be tracked in this workspace.'],
  changed: [2, "It was changed, but isn't checked out."],
  exclusivelyOpen: [5, 'Only one person can check it out, and somebody has.'],
  notOnDisk: [6, "The server has it, but it isn't in the folder. Sync it first."],
  alreadyOpen: [8, 'It is already checked out.'],
  inDefault: [9, 'It is checked out in the default changelist.'],
  notOpen: [10, "It isn't checked out."],
  lockedByOther: [12, 'Somebody else has locked it.'],
  unusableName: [13, "The server can't take its name."],
  forOthers: [
    15,
    'Its settings name another workspace. To send what is new there all the same, check it out by its name.',
  ],
} as const;

export const wordsFor = (reason: number): string | undefined =>
  Object.values(reasons).find(([number]) => number === reason)?.[1];
