import { emptyBadge, type ItemBadge } from './browser-item.ts';

/** What has become of an item, and how it is marked everywhere. */
export type ChangeKind = 'added' | 'modified' | 'deleted' | 'renamed' | 'ignored';

const looks: Record<ChangeKind, { icon: string; onDisk: string }> = {
  added: { icon: 'LetsAddSquareFill', onDisk: 'Item has been added to your local workspace.' },
  modified: { icon: 'IconoirEdit', onDisk: 'Item has been modified on disk.' },
  deleted: { icon: 'FeatherFileMinus', onDisk: 'Item has been deleted on disk.' },
  renamed: { icon: 'FeatherCornerUpRight', onDisk: 'Item was renamed in this version.' },
  ignored: { icon: 'FeatherCircleFilled', onDisk: 'Item is ignored.' },
};

/** The badge of a change; it says what happened on the disk unless told otherwise. */
export function changeBadge(kind: ChangeKind, tooltip = looks[kind].onDisk): ItemBadge {
  return { ...emptyBadge, icon: looks[kind].icon, iconClass: `ovk-item-icon-${kind}`, tooltip };
}
