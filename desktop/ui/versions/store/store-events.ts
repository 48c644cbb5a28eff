import { Subject } from 'rxjs';
import type { VersionItemModel, VersionModel } from '../../backend/index.ts';
import type { WorkdirValue } from '../../core/index.ts';
import type { ProtoCmdStage, ProtoCmdStatus, ProtoGraphStructure } from '../../schema/index.ts';
import type { IgnoredInDirResult } from './workspace-store-record.ts';

export interface RestoredVersion {
  target: string;
  /** What was done to each path, by the numbers of `ProtoEnumRestoreOperation`. */
  ops: Map<string, { op: number }>;
}

export interface CreatedVersion {
  message: string;
  version: VersionModel;
}

/** What the store service tells. Starts carry the workspace folder, results a value of it. */
export class StoreEvents {
  readonly onStartRepoLoad$ = new Subject<string>();
  /** Holds the failure, or null. */
  readonly onFinishRepoLoad$ = new Subject<WorkdirValue<unknown>>();
  readonly onStartStatus$ = new Subject<string>();
  readonly onFinishStatus$ = new Subject<WorkdirValue<ProtoCmdStatus>>();
  readonly onStartOneOffStatus$ = new Subject<string>();
  readonly onFinishOneOffStatus$ = new Subject<WorkdirValue<ProtoCmdStatus>>();
  readonly onFinishIgnoredInDir$ = new Subject<WorkdirValue<IgnoredInDirResult>>();
  readonly onStartStage$ = new Subject<string>();
  readonly onFinishStage$ = new Subject<WorkdirValue<ProtoCmdStage>>();
  readonly onFinishUnstage$ = new Subject<WorkdirValue<ProtoCmdStage>>();
  readonly onStartRenderGraph$ = new Subject<string>();
  readonly onFinishRenderGraph$ = new Subject<WorkdirValue<ProtoGraphStructure | Error>>();
  /** The paths alone. */
  readonly onInclude$ = new Subject<string[]>();
  readonly onExclude$ = new Subject<string[]>();
  /** The path of the item alone. */
  readonly onStartRestoreItem$ = new Subject<string>();
  readonly onFinishRestoreItem$ = new Subject<WorkdirValue<Map<string, VersionItemModel>>>();
  readonly onFinishRestoreVersion$ = new Subject<WorkdirValue<RestoredVersion>>();
  readonly onFinishCreateVersion$ = new Subject<WorkdirValue<CreatedVersion>>();
}
