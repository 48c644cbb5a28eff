import { inject } from '@angular/core';
import { CommandId, type MenuTemplateItem, WorkspaceCommands } from '../../core/index.ts';
import { type ItemMenuFacts, operationLabel } from '../../widgets/index.ts';
import { serverMenuFacts, toOpPaths } from './menu-targets.ts';

const MOST_REVISIONS = 50;

/** The newest revisions of a file, and 0, at which it isn't there at all. */
export function offeredRevisions(headRev: string): number[] {
  const head = Number.parseInt(headRev, 10);
  if (!(head >= 0)) return [];
  const first = Math.max(1, head - MOST_REVISIONS + 1);
  return [0, ...Array.from({ length: head - first + 1 }, (_, index) => first + index)];
}

/** Fetching files, in the menus on them. */
export function syncMenuEntries(): (facts: ItemMenuFacts) => MenuTemplateItem[] {
  const serverFacts = serverMenuFacts();
  const commands = inject(WorkspaceCommands);
  return (facts) => {
    const { item, targets } = facts;
    const { isConnected, isFolder, isOnServer, recordOf } = serverFacts(facts);
    const revisions = offeredRevisions(recordOf(item)?.getHeadrev() ?? '');
    return [
      {
        label: operationLabel('Sync latest', targets, '...'),
        enabled: isConnected && targets.some(isOnServer),
        click: () => commands.run(CommandId.FilesSync, { patterns: toOpPaths(targets) }),
      },
      {
        label: 'Sync file to specific Revision',
        visible: targets.length === 1 && !isFolder(item) && isOnServer(item),
        enabled: isConnected && revisions.length > 0,
        submenu: revisions.map((rev) => ({
          label: `Sync Revision #${rev}...`,
          click: () =>
            commands.run(CommandId.FilesSync, { patterns: [item.stats.relpath], dir: false, rev: String(rev) }),
        })),
      },
    ];
  };
}
