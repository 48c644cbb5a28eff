import { resolve } from 'node:path';
import {
  ProtoCmdDescribeFstat,
  ProtoCmdFetchSync,
  ProtoCmdListXQDirs,
  ProtoCmdSync,
} from '../../../desktop/ui/schema/index.ts';
import { Failure } from '../../failure.ts';
import { fill } from '../../fill.ts';
import { isWithin } from '../../paths.ts';
import { settingsFor, type Given } from '../../settings.ts';
import { inClient } from '../session.ts';
import { checkChange } from './changes.ts';

// Servers hold no files yet: these commands check what they are asked and find nothing.

interface Patterns extends Given {
  patterns: string[];
}

/** A pattern is a depot path, or a path in the client workspace as seen from the folder. */
function checkPatterns(input: Patterns): void {
  const settings = settingsFor(input);
  const { client } = inClient(settings);
  for (const pattern of input.patterns)
    if (!pattern.startsWith('//') && !isWithin(client.root, resolve(settings.folder, pattern)))
      throw new Failure('outsideClientView', `${pattern} lies outside the client workspace "${client.name}".`);
}

export function describeFiles(input: Patterns): ProtoCmdDescribeFstat {
  checkPatterns(input);
  return new ProtoCmdDescribeFstat();
}

export function listFolders(input: Given & { pattern: string }): ProtoCmdListXQDirs {
  checkPatterns({ ...input, patterns: [input.pattern] });
  return new ProtoCmdListXQDirs();
}

const nothingToSync = { change: '0', totalfilecount: '0', totalfilesize: '0' };

export function previewSyncTo(input: Given & { changelist: string | undefined }): ProtoCmdSync {
  inClient(settingsFor(input));
  checkChange(input.changelist);
  return fill(new ProtoCmdSync(), nothingToSync);
}

export function previewSyncOf(input: Patterns): ProtoCmdFetchSync {
  checkPatterns(input);
  return fill(new ProtoCmdFetchSync(), nothingToSync);
}
