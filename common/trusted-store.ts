/** The user that something belongs to, and its mode. */
export interface Owned {
  uid: number;
  mode: number;
}

/**
 * Whether a version store counts for whoever looks at the folder that holds it, or at one below. In a shared folder such as
 * /tmp, another user could put one that would apply to all folders there. So it has to be the user's own or the system's, or
 * one owner has the store, its folder and the one below. In the very folder that is looked at, it may also be a team's, unless
 * anybody may write there.
 */
export const isTrusted = (user: number | undefined, store: Owned, holder: Owned, below?: Owned): boolean =>
  [0, user].includes(store.uid) ||
  [holder, below ?? holder].every(({ uid }) => uid === store.uid) ||
  (!below && !(holder.mode & 0o002));
