/** What the server was asked to do when it left files alone. */
export const FileOp = { Checkout: 0, Lock: 1, Revert: 2, Unlock: 3, Reconcile: 4 } as const;
export type FileOp = (typeof FileOp)[keyof typeof FileOp];
