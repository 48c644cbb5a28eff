import {
  tablerAlertTriangle,
  tablerArrowDownToArc,
  tablerArrowRight,
  tablerBolt,
  tablerCircleX,
  tablerFlag,
  tablerFlagOff,
  tablerFolder,
  tablerHistory,
  tablerLock,
  tablerLockOpen,
  tablerSearch,
  tablerServer,
  tablerSquareCheck,
  tablerTrash,
} from '@ng-icons/tabler-icons';
import { tablerBoltFill } from '@ng-icons/tabler-icons/fill';

/** The icons that flows of any area may name for an action. A flow that needs another one adds it here. */
export const actionIcons: Record<string, string> = {
  tablerAlertTriangle,
  tablerArrowDownToArc,
  tablerArrowRight,
  tablerBolt,
  tablerBoltFilled: tablerBoltFill,
  tablerCircleX,
  tablerFlag,
  tablerFlagOff,
  tablerFolder,
  tablerHistory,
  tablerLock,
  tablerLockOpen,
  tablerSearch,
  tablerServer,
  tablerSquareCheck,
  tablerTrash,
};
