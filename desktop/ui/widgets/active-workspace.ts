import type { DiskNavigation } from '../core/index.ts';

/** Whether an event of the workspace `cwd` belongs to the place that a view shows. */
export function isActiveWorkspaceCwd(cwd: string, nav: DiskNavigation): boolean {
  return nav.isInWorkspace && cwd === nav.workspacePath;
}

/** Whether a move calls for loading everything anew, and not only for following to another folder. */
export function movedToOtherWorkspace(previous: DiskNavigation, next: DiskNavigation): boolean {
  return next.isInWorkspace && !isActiveWorkspaceCwd(next.workspacePath, previous);
}
