import { inject } from '@angular/core';
import { CommandId, type MenuTemplateItem, WorkspaceCommands } from '../../core/index.ts';
import { changeBadge, type ItemMenuFacts, operationLabel } from '../../widgets/index.ts';

const changes = (['added', 'modified', 'deleted'] as const).map((kind) => changeBadge(kind).iconClass);

/** Comparing changed files with the current version, in the menus on files. */
export function diffMenuEntries(): (facts: ItemMenuFacts) => MenuTemplateItem[] {
  const commands = inject(WorkspaceCommands);
  return ({ targets, statusOf }) => {
    const changed = targets.filter((item) => !item.stats.isDir && changes.includes(statusOf(item).iconClass));
    const paths = changed.map(({ stats }) => stats.relpath);
    return [
      {
        label: operationLabel('Diff against Head', changed, '…'),
        visible: changed.length > 0,
        click: () => commands.run(CommandId.DiffNextVersion, { paths }),
      },
    ];
  };
}
