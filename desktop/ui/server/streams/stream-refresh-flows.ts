import { inject, Injectable } from '@angular/core';
import { CommandId, DecisionBroker, FlowSteps } from '../../core/index.ts';
import { ChangelistsService, FilesService, streamShortName, XQStreamService } from '../../server-data/index.ts';
import { StreamResult, StreamSteps } from './stream-steps.ts';

/** Brings what the window knows of streams up to date. */
@Injectable({ providedIn: 'root' })
export class StreamRefreshFlows {
  private readonly steps = inject(FlowSteps);
  private readonly decisionBroker = inject(DecisionBroker);
  private readonly streamSteps = inject(StreamSteps);
  private readonly xqStreamService = inject(XQStreamService);
  private readonly xqFilesService = inject(FilesService);
  private readonly xqChangelistsService = inject(ChangelistsService);

  /** Views ask for this by themselves, so a failure is nobody's news. */
  refreshUIFlow(workdir: string, currentStream: string): Promise<boolean> {
    return this.refreshQuietly(CommandId.StreamRefresh, workdir, currentStream, async () => {
      await this.streamSteps.refreshStreamData(workdir, currentStream);
      // The graph is as good without them.
      await this.xqStreamService.requestStreamPaths(workdir, currentStream).catch(() => null);
    });
  }

  refreshCurrentStatusUIFlow(workdir: string, currentStream: string): Promise<boolean> {
    return this.refreshQuietly(CommandId.StreamStatusRefresh, workdir, currentStream, () =>
      this.xqStreamService.requestCurrentStreamStatus(workdir, currentStream),
    );
  }

  async loadChildStreamsUIFlow(workdir: string, stream: string): Promise<boolean> {
    const loaded = await this.steps.attempt(async () => {
      await this.xqStreamService.requestChildStreams(workdir, stream);
      await this.xqStreamService.requestStreamStatuses(workdir);
    });
    return loaded || this.streamSteps.end(StreamResult.Failed);
  }

  /** A workspace has one open specification at most, so the server needs no name. */
  async revertStreamSpecUIFlow(workdir: string, changelist: string, stream: string): Promise<boolean> {
    if (!(await this.steps.attempt(() => this.xqStreamService.revertStreamSpec(workdir, changelist))))
      return this.streamSteps.end(StreamResult.Failed);
    await Promise.allSettled([
      this.xqFilesService.requestOpenFiles(workdir, '...'),
      this.xqChangelistsService.requestPendingChangelists(workdir),
    ]);
    this.steps.inform(`Reverted stream ${streamShortName(stream)}.`);
    return this.streamSteps.end(StreamResult.SpecReverted, { stream });
  }

  private async refreshQuietly(
    command: CommandId,
    workdir: string,
    stream: string,
    refresh: () => Promise<unknown>,
  ): Promise<boolean> {
    if (!workdir || !stream) return false;
    try {
      await refresh();
    } catch (error) {
      console.warn(`${workdir} could not refresh its streams`, error);
      return false;
    }
    this.decisionBroker.reportDetailOf(command, 'streamResult', StreamResult.Refreshed);
    return true;
  }
}
