import { inject, Injectable } from '@angular/core';
import { basename, FlowSteps, joinPath, lstatMany, someOf, SystemService } from '../../core/index.ts';
import { OvkWorkspaceService } from '../../versions/index.ts';
import { BrowserLocation } from './browser-location.ts';

/** Gives items another place. In their workspace, what was chosen to be tracked or left out goes along. */
@Injectable()
export class ItemMove {
  private readonly steps = inject(FlowSteps);
  private readonly systemService = inject(SystemService);
  private readonly ovkWorkspaceService = inject(OvkWorkspaceService);
  private readonly location = inject(BrowserLocation);

  async moveInto(folder: string, paths: string[]): Promise<void> {
    const workdir = this.location.activeNav().workspacePath;
    const targets = paths.map((path) => joinPath(folder, basename(path)));
    const before = await lstatMany(targets);
    await this.systemService.moveFileViaFinderExplorer(paths, folder);
    const [left, there] = await Promise.all([lstatMany(paths), lstatMany(targets)]);
    // Where something was in the way, nobody knows what lies there now.
    const hasMoved = (at: number): boolean =>
      !before[at] && !left[at] && !!there[at] && targets.indexOf(targets[at]!) === at;
    this.tellMoved(
      workdir,
      paths.flatMap((path, at) => (hasMoved(at) ? [[path, targets[at]!]] : [])),
    );
  }

  /** The store may be busy for long, and the items are in their new places already. */
  tellMoved(workdir: string, moved: [from: string, to: string][]): void {
    if (!workdir || !moved.length) return;
    void this.steps.attempt(async () => {
      const leftOut = await this.ovkWorkspaceService.followMoved(workdir, moved);
      if (leftOut.length) this.steps.inform(`Not tracked: ${someOf(leftOut)}`);
    });
  }
}
