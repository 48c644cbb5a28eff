import { ProtoCmdListChangelistsShelved } from '../../../desktop/ui/schema/index.ts';
import { settingsFor, type Given } from '../../settings.ts';
import { inClient } from '../session.ts';

export function listShelved(input: Given): ProtoCmdListChangelistsShelved {
  inClient(settingsFor(input));
  return new ProtoCmdListChangelistsShelved();
}
