import { inject } from '@angular/core';
import { CommandId, type MenuTemplateItem, TERMINOLOGY_RECONCILE, WorkspaceCommands } from '../../core/index.ts';
import { type ItemMenuFacts, operationLabel } from '../../widgets/index.ts';
import { serverMenuFacts, toOpPaths } from '../files/index.ts';

/** Telling the server what was changed without it, in the menus on files. */
export function reconcileMenuEntries(): (facts: ItemMenuFacts) => MenuTemplateItem[] {
  const serverFacts = serverMenuFacts();
  const commands = inject(WorkspaceCommands);
  return (facts) => [
    {
      label: operationLabel(TERMINOLOGY_RECONCILE, facts.targets),
      enabled: serverFacts(facts).isConnected,
      click: () => commands.run(CommandId.ReconcileFiles, { patterns: toOpPaths(facts.targets) }),
    },
  ];
}
