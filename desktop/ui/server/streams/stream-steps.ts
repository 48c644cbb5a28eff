import { inject, Injectable } from '@angular/core';
import { ConnectionService } from '../../connection/index.ts';
import { DecisionBroker, FlowSteps } from '../../core/index.ts';
import { XQStreamService } from '../../server-data/index.ts';

/** How an operation on streams ended, for the calling program. */
export const StreamResult = {
  Switched: 'switched',
  AlreadyOnStream: 'alreadyOnStream',
  SwitchedAndSynced: 'switchedAndSynced',
  Merged: 'merged',
  Copied: 'copied',
  AlreadyUpToDate: 'alreadyUpToDate',
  /** A sparse stream follows its parent further, and no file has changed here. */
  StreamSpecUpdated: 'streamSpecUpdated',
  NeedsResolve: 'needsResolve',
  SpecReverted: 'specReverted',
  Refreshed: 'refreshed',
  InterchangesListed: 'interchangesListed',
  Cancelled: 'cancelled',
  Refused: 'refused',
  Failed: 'failed',
} as const;
export type StreamResult = (typeof StreamResult)[keyof typeof StreamResult];

interface StreamFacts {
  /** The stream that the operation was about. */
  stream?: string;
  /** How many files were opened. */
  integratedFileCount?: number;
}

const stopped: readonly StreamResult[] = [StreamResult.Cancelled, StreamResult.Refused, StreamResult.Failed];

/** What all flows of streams have in common. */
@Injectable({ providedIn: 'root' })
export class StreamSteps {
  private readonly steps = inject(FlowSteps);
  private readonly decisionBroker = inject(DecisionBroker);
  private readonly xqStreamService = inject(XQStreamService);
  private readonly connectionService = inject(ConnectionService);

  /** The stream that the workspace shows; the expected one as long as nobody knows better. */
  async findStreamOf(workdir: string, expected: string): Promise<string> {
    const find = (): string => this.connectionService.getStream(workdir) || expected;
    if (find() !== expected) await this.connectionService.requestInfo(workdir);
    return find();
  }

  /** Reads the streams and what waits between them anew. */
  async refreshStreamData(workdir: string, currentStream: string): Promise<void> {
    await this.xqStreamService.requestStreams(workdir, currentStream);
    await this.xqStreamService.requestStreamStatuses(workdir);
  }

  /** Tells the calling program how the operation ended, and says whether it went ahead. */
  end(result: StreamResult, facts: StreamFacts = {}): boolean {
    for (const [key, value] of Object.entries({ streamResult: result, ...facts }))
      this.decisionBroker.reportDetail(key, value);
    return !stopped.includes(result);
  }

  /** Says why the operation is not possible. */
  refuse(text: string): boolean {
    this.steps.refuse(text);
    return this.end(StreamResult.Refused);
  }

  /** Says that a person must choose, when none is there to ask. */
  refuseUnattended(text: string): boolean {
    return !this.decisionBroker.isInteractive() && !this.refuse(text);
  }
}
