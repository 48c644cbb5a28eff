import { inject, Injectable } from '@angular/core';
import { ErrorCategory, ErrorCodeClients, errorToMessage, failedWith } from '../../backend/index.ts';
import {
  CommandId,
  DecisionBroker,
  describePathsSelection,
  FlowSteps,
  isOrAre,
  LoadingOverlayService,
} from '../../core/index.ts';
import { buildServerDataReport, FilesService, findUnknownPaths } from '../../server-data/index.ts';

/** What callers by name wish of a refresh. */
export interface RefreshWishes {
  syncedOnly?: boolean;
  clearCache?: boolean;
  dir?: boolean;
}

const isMapTwisted = (error: unknown): boolean =>
  failedWith(error, ErrorCategory.Clients, ErrorCodeClients.ErrorCodeClients_MapTwistedForDirs);

/** Reads anew what the server knows of files. */
@Injectable({ providedIn: 'root' })
export class RefreshFlows {
  private readonly steps = inject(FlowSteps);
  private readonly decisionBroker = inject(DecisionBroker);
  private readonly loadingOverlayService = inject(LoadingOverlayService);
  private readonly xqFilesService = inject(FilesService);

  /** Of named files, for whoever wants to be sure; says what it found. */
  async refreshServerDataUIFlow(workdir: string, paths: string[]): Promise<boolean> {
    if (!paths.length) return true;
    const { determined } = describePathsSelection(paths);
    try {
      const reply = await this.loadingOverlayService.cover(`Refreshing server data for ${determined}`, () =>
        this.xqFilesService.requestAllFiles(workdir, paths),
      );
      if (!reply) return this.steps.refuse(`Could not refresh ${determined}: not connected to the server.`);
      const records = reply.getFstatsList();
      this.decisionBroker.reportDetail('serverData', () => buildServerDataReport(paths, records));
      this.steps.inform(describeRefresh(determined, paths.length, findUnknownPaths(paths, records).length));
      return true;
    } catch (error) {
      return this.steps.refuse(`Could not refresh ${determined}: ${errorToMessage(error)}`);
    }
  }

  requestAllFilesUIFlow(workdir: string, patterns: string[], wishes: RefreshWishes = {}): Promise<boolean> {
    const { syncedOnly, clearCache, dir } = wishes;
    return this.refresh(CommandId.FilesRefreshAll, () =>
      this.xqFilesService.requestAllFiles(workdir, patterns, syncedOnly, clearCache, dir),
    );
  }

  requestOpenFilesUIFlow(workdir: string, pattern: string, outdatedOnly = false): Promise<boolean> {
    return this.refresh(CommandId.FilesRefreshOpen, () =>
      this.xqFilesService.requestOpenFiles(workdir, pattern, outdatedOnly, true),
    );
  }

  requestSubdirsUIFlow(workdir: string, directory: string): Promise<boolean> {
    return this.refresh(CommandId.FilesRefreshSubdirs, () => this.xqFilesService.requestSubdirs(workdir, directory));
  }

  private async refresh(command: CommandId, request: () => Promise<unknown>): Promise<boolean> {
    try {
      await request();
      this.decisionBroker.reportDetailOf(command, 'refreshResult', 'refreshed');
      return true;
    } catch (error) {
      // Then the folders of the server are not those of the workspace, and nobody can do anything about it here.
      const isNoFailure = isMapTwisted(error);
      this.decisionBroker.reportDetailOf(command, 'refreshResult', isNoFailure ? 'mapTwisted' : 'failed');
      if (!isNoFailure) this.steps.refuse(errorToMessage(error));
      return false;
    }
  }
}

function describeRefresh(determined: string, count: number, unknown: number): string {
  if (!unknown) return `Refreshed server data for ${determined}.`;
  if (unknown === count) return `The server has no data for ${determined}.`;
  return `Refreshed server data. ${unknown} of ${count} items ${isOrAre(unknown)} not on the server.`;
}
