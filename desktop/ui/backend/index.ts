// The road to the back end: one function for each of its commands, and what becomes of their failures.
export type { ConnectionOptions } from './arguments.ts';
export { pathArg } from './arguments.ts';
export * from './commands-changelists.ts';
export * from './commands-clients.ts';
export * from './commands-connection.ts';
export * from './commands-experiments.ts';
export * from './commands-files.ts';
export * from './commands-store.ts';
export * from './commands-sync.ts';
export * from './commands-versions.ts';
export * from './error-codes.ts';
export * from './error-message.ts';
export * from './error-texts.ts';
export * from './errors.ts';
export * from './executable.ts';
export * from './kinds.ts';
export { setLauncher } from './launcher.ts';
export type { Launcher, RunEnd, RunListener, RunSettings } from './launcher.ts';
export { nameOf } from './name-of.ts';
export * from './run-command.ts';
export { setRunListener, type RunEvent } from './run-events.ts';
export { NoResponseError, runStreaming, type StreamLine } from './run-streaming.ts';
export * from './slices.ts';
export * from './status.ts';
export {
  makeVersionItemModel,
  mapVersionComparison,
  VersionItemModel,
  VersionModel,
  VersionReference,
  VersionSummary,
  type VersionComparison,
  type VersionItemPair,
} from './version-models.ts';
