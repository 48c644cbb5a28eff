/** Every state of a window, in the order in which calling programs see them. */
export const STATE_KEYS = [
  'app.navigation',
  'app.status',
  'app.xq-files',
  'app.workspace',
  'app.history',
  'app.connection',
  'app.servers',
  'app.create-workspace',
  'app.diff',
] as const;
export type StateKey = (typeof STATE_KEYS)[number];
