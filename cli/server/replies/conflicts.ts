import { ProtoCmdListConflictsXQ } from '../../../desktop/ui/schema/index.ts';
import { settingsFor, type Given } from '../../settings.ts';
import { ownPending } from '../changelists.ts';
import { inClient } from '../session.ts';

export function listServerConflicts(input: Given & { cl: string | undefined }): ProtoCmdListConflictsXQ {
  ownPending(inClient(settingsFor(input)), input.cl);
  return new ProtoCmdListConflictsXQ();
}
