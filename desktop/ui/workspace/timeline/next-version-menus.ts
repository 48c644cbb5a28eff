import { type MenuTemplateItem, openInFinderText } from '../../core/index.ts';
import type { FileRow } from '../../widgets/index.ts';

interface FileMenuActions {
  /** Absent as long as nothing can compare files. */
  diff: ((paths: string[]) => unknown) | undefined;
  discard(paths: string[]): unknown;
  reveal(file: FileRow): unknown;
  revealInFileManager(file: FileRow): unknown;
}

/** The menu of one or several changed files. */
export function changedFilesMenu(targets: readonly FileRow[], actions: FileMenuActions): MenuTemplateItem[] {
  const paths = targets.map(({ path }) => path);
  const [file] = targets;
  const isOnDisk = targets.length === 1 && file!.change !== 'deleted';
  const several = targets.length > 1 ? `${targets.length} Files` : '';
  return [
    {
      label: several ? `Diff ${several} against Head…` : 'Diff against Head…',
      visible: actions.diff !== undefined,
      click: () => actions.diff?.(paths),
    },
    { type: 'separator' },
    {
      label: several ? `Discard Changes to ${several}` : 'Discard Changes',
      click: () => actions.discard(paths),
    },
    { type: 'separator' },
    { label: 'Reveal in Orvik', visible: isOnDisk, click: () => actions.reveal(file!) },
    { label: openInFinderText(), visible: isOnDisk, click: () => actions.revealInFileManager(file!) },
  ];
}

interface CardMenuActions {
  discardAll(): unknown;
  /** Absent as long as no server can take files. */
  reconcile: (() => unknown) | undefined;
}

/** The menu of everything that is in no version yet. */
export function currentChangesMenu(
  head: { hash: string; target: string } | null,
  { discardAll, reconcile }: CardMenuActions,
): MenuTemplateItem[] {
  if (!head) return [];
  const enabled = head.hash !== '' || head.target !== '';
  return [
    { label: 'Discard All Changes', enabled, click: discardAll },
    { type: 'separator' },
    { label: 'Reconcile Tracked Files', enabled, visible: reconcile !== undefined, click: reconcile },
  ];
}
