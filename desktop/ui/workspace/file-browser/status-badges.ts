import {
  isStatusChanged,
  isStatusDeleted,
  isStatusExcluded,
  isStatusIgnored,
  isStatusModified,
  isStatusNew,
} from '../../backend/index.ts';
import type { ProtoStatusItem } from '../../schema/index.ts';
import { emptyBadge, type ItemBadge } from '../../widgets/index.ts';

/** The first that applies to an entry is its badge. */
const kinds: readonly [test: (entry: ProtoStatusItem) => boolean, icon: string, iconClass: string, tooltip: string][] =
  [
    [isStatusNew, 'LetsAddSquareFill', 'ovk-item-icon-added', 'Item has been added to your local workspace.'],
    [isStatusModified, 'IconoirEdit', 'ovk-item-icon-modified', 'Item has been modified on disk.'],
    [isStatusDeleted, 'FeatherFileMinus', 'ovk-item-icon-deleted', 'Item has been deleted on disk.'],
    [isStatusIgnored, 'FeatherCircleFilled', 'ovk-item-icon-ignored', 'Item is ignored.'],
  ];

/** What nobody tracks shows no status, unless it is ignored. */
export const isStatusShown = (entry: ProtoStatusItem): boolean => !isStatusExcluded(entry) || isStatusIgnored(entry);

/** Ignored files count as tracked only when a version has them. */
const isTracked = (entry: ProtoStatusItem): boolean =>
  !isStatusExcluded(entry) && (!isStatusIgnored(entry) || isStatusChanged(entry));

/** The badge of a status entry. Tracked items are marked only while the workspace as a whole isn't tracked. */
export function badgeOf(entry: ProtoStatusItem | undefined, allIncluded: boolean): ItemBadge {
  if (!entry || !isStatusShown(entry)) return emptyBadge;
  const isIncluded = isTracked(entry) && !allIncluded;
  const [, icon = '', iconClass = '', tooltip = ''] = kinds.find(([test]) => test(entry)) ?? [];
  return { ...emptyBadge, icon, iconClass, tooltip, isIncluded };
}
