import { ProtoCmdSyncThumb } from '../../../desktop/ui/schema/index.ts';
import { settingsFor, type Given } from '../../settings.ts';
import { inClient } from '../session.ts';

export function syncThumbnails(input: Given & { patterns: string[] }): ProtoCmdSyncThumb {
  inClient(settingsFor(input));
  return new ProtoCmdSyncThumb();
}
