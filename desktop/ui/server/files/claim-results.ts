/** Under this key calling programs read what became of a check out. */
export const CHECKOUT_RESULT = 'checkoutResult';

export const CheckoutResult = {
  Clean: 'clean',
  AlreadyOpen: 'alreadyOpen',
  Cancelled: 'cancelled',
  Skipped: 'skipped',
  Failed: 'failed',
} as const;
export type CheckoutResult = (typeof CheckoutResult)[keyof typeof CheckoutResult];

export const LOCK_RESULT = 'lockResult';

export const LockResult = {
  Locked: 'locked',
  Cancelled: 'cancelled',
  Skipped: 'skipped',
  Failed: 'failed',
  NoBenefit: 'noBenefit',
} as const;
export type LockResult = (typeof LockResult)[keyof typeof LockResult];
