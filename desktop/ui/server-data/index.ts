export {
  buildChangelistDeleteGate,
  CHANGELIST_DETAIL_KEY,
  CHANGELIST_RESULT_DETAIL_KEY,
  ChangelistResult,
  collectChangelistDeleteFacts,
  DEFAULT_CHANGELIST,
  MOVED_COUNT_DETAIL_KEY,
  submitAsWell,
} from './changelist-vocabulary.ts';
export { ChangelistsService } from './changelists.service.ts';
export { claimForWriting } from './claim-for-writing.ts';
export { ClaimRefresh } from './claim-refresh.ts';
export { ConflictsService } from './conflicts.service.ts';
export { ExchangesService } from './exchanges.service.ts';
export { FilesService } from './files.service.ts';
export { XQLocksService } from './locks.service.ts';
export { XQOpenedService } from './opened.service.ts';
export { provideServerData } from './provide-server-data.ts';
export { RavelintChangesStateService } from './ravelint-changes-state.service.ts';
export { ReconcileService } from './reconcile.service.ts';
export { buildServerDataReport, findUnknownPaths } from './server-data-report.ts';
export { ShelvingService, type UnshelveWishes } from './shelving.service.ts';
export { childSpecsOf, findStreamSpec, isNoStream, streamShortName } from './stream-paths.ts';
export { type StreamListing, XQStreamService } from './streams.service.ts';
export { isSubmitConflict, XQSubmitService } from './submit.service.ts';
export { timeSync } from './sync-perf.ts';
export { hasAmounts, SyncPreview } from './sync-preview.ts';
export {
  describePatterns,
  MAX_BROWSED_THUMBNAIL_FILES,
  type SyncChangelistOptions,
  type SyncFilesOptions,
  XQSyncService,
} from './sync.service.ts';
export { XQFetchablesService } from './xq-fetchables.service.ts';
export { XQFilesStateContributor } from './xq-files-state.ts';
