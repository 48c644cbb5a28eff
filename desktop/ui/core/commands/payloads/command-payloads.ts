import type { ChangelistPayloads } from './changelist-payloads.ts';
import type { DiffPayloads } from './diff-payloads.ts';
import type { ExperimentPayloads } from './experiment-payloads.ts';
import type { FilePayloads } from './file-payloads.ts';
import type { SessionPayloads } from './session-payloads.ts';
import type { StreamPayloads } from './stream-payloads.ts';
import type { VersionPayloads } from './version-payloads.ts';
import type { ViewPayloads } from './view-payloads.ts';

/** What each command takes. Whoever dispatches it and whoever runs it are both held to this. */
export interface CommandPayloads
  extends
    VersionPayloads,
    ViewPayloads,
    FilePayloads,
    ChangelistPayloads,
    SessionPayloads,
    DiffPayloads,
    StreamPayloads,
    ExperimentPayloads {}
