/** What is known of a workspace's connection. The order counts: from `ConnectedAndAuthenticated` on it is usable. */
export const ConnectionState = {
  NotConnected: 0,
  /** The server answers, but the session can't be used. */
  Connected: 1,
  ConnectedAndAuthenticated: 2,
  ConnectedToDifferentWorkspace: 3,
  NoClient: 4,
} as const;
export type ConnectionState = (typeof ConnectionState)[keyof typeof ConnectionState];
