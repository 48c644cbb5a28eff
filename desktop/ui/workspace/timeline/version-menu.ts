import type { MenuTemplateItem } from '../../core/index.ts';

interface VersionMenuActions {
  rename(): unknown;
  restore(): unknown;
  squash(): unknown;
  delete(): unknown;
  browse(): unknown;
  /** Absent as long as nothing can compare versions. */
  diff: (() => unknown) | undefined;
  copy(text: string): unknown;
}

/** A changelist that the version belongs to. */
export interface VersionChangelist {
  number: string;
  select(): unknown;
}

export interface VersionMenuFacts {
  hash: string;
  message: string;
  /** As the row shows it. */
  age: string;
  isHead: boolean;
  hasParent: boolean;
  canDelete: boolean;
  /** Null while nobody is signed in. */
  changelists: readonly VersionChangelist[] | null;
}

export function buildVersionContextMenu(
  { hash, message, age, isHead, hasParent, canDelete, changelists }: VersionMenuFacts,
  actions: VersionMenuActions,
): MenuTemplateItem[] {
  return [
    { label: 'Rename Version', click: actions.rename },
    { label: 'Restore Version...', enabled: !isHead, click: actions.restore },
    { type: 'separator' },
    { label: 'Squash to Version...', click: actions.squash },
    { label: 'Delete Version...', visible: canDelete, click: actions.delete },
    { type: 'separator' },
    { label: 'Browse Files of Version', click: actions.browse },
    {
      label: 'Diff against Previous Version…',
      visible: actions.diff !== undefined,
      enabled: hasParent,
      click: actions.diff,
    },
    { type: 'separator' },
    {
      label: 'Select Changelist',
      enabled: Boolean(changelists?.length),
      submenu: changelists?.map(({ number, select }) => ({ label: `CL #${number}`, click: select })) ?? [],
    },
    { type: 'separator' },
    {
      label: 'Copy to Clipboard',
      submenu: [
        { label: 'Version Hash', click: () => actions.copy(hash) },
        { label: 'Version Date', click: () => actions.copy(age) },
        { label: 'Version Message', click: () => actions.copy(message) },
      ],
    },
  ];
}
