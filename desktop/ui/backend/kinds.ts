/** Letters in the `type` of a version item. */
export const ItemType = { File: 'F', Dir: 'D', Symlink: 'L' } as const;
export type ItemType = (typeof ItemType)[keyof typeof ItemType];

/** What a restore does with changes that stand in its way. */
export const RestoreMode = { Safe: 'safe', KeepNew: 'keep-new', Hard: 'hard' } as const;
export type RestoreMode = (typeof RestoreMode)[keyof typeof RestoreMode];

/** What brought a local conflict about. */
export const ConflictType = { ConflictType_Rebase: 0, ConflictType_Sync: 1 } as const;
export type ConflictType = (typeof ConflictType)[keyof typeof ConflictType];

/** How a local version and a server changelist belong together. */
export const ExchangeType = {
  ExchangeType_Submit: 0,
  ExchangeType_Sync: 1,
  ExchangeType_Pending: 2,
  ExchangeType_Shelved: 3,
} as const;
export type ExchangeType = (typeof ExchangeType)[keyof typeof ExchangeType];
