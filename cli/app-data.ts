import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { applicationData } from '../common/application-data.ts';
import { closeToOthers } from './files.ts';

/** Where orvik keeps what belongs to no workspace: sign-ins, and the servers of this machine with all their files. */
export function ownFolder(): string {
  const folder = join(applicationData(), 'orvik');
  closeToOthers(folder);
  return folder;
}

/** The character set that the user has chosen for a server in the desktop client, or an empty text. */
export function chosenCharset(port: string): string {
  const client = process.env['ORVIK_TEST_PREFS_DIR'] ?? join(applicationData(), 'Ravelint Orvik');
  try {
    const entries = JSON.parse(readFileSync(join(client, 'Profiles', 'Default', 'xqcharsets.json'), 'utf8')) as unknown;
    if (!Array.isArray(entries)) return '';
    const entry = entries.find((one) => one?.xqport === port);
    return typeof entry?.xqcharset === 'string' ? entry.xqcharset : '';
  } catch {
    return ''; // nothing chosen yet, or the client is writing the file right now
  }
}
