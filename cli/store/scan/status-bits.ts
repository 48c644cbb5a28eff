/** The status flags of the wire schema. */
export const Bit = {
  ignored: 1,
  excluded: 2,
  added: 8,
  deleted: 16,
  modifiedType: 32,
  modifiedSize: 64,
  modifiedHash: 256,
  modifiedLink: 512,
  stageAdded: 1024,
  stageDeleted: 2048,
  stageModifiedType: 4096,
  stageModifiedHash: 32768,
} as const;

export const modifiedBits = 992;
export const stagedModifiedBits = 126976;
/** The working copy differs from the next version. */
export const workingBits = Bit.added | Bit.deleted | modifiedBits;
