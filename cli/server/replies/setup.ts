import { readFileSync } from 'node:fs';
import { dirname } from 'node:path';
import { Failure } from '../../failure.ts';
import { noteMade } from '../keyring.ts';
import { absolute } from '../../paths.ts';
import { parseAddress } from '../address.ts';
import { setUpServer } from '../setup.ts';

export function setupServer({ address, from }: { address: string; from: string | undefined }): string {
  const parsed = parseAddress(address);
  if (!parsed) throw new Failure('invalidArguments', `"${address}" is neither localhost:PORT nor an absolute folder.`);
  const file = from && absolute(from);
  setUpServer(parsed, file ? readDescription(file) : {}, file ? dirname(file) : undefined);
  noteMade(parsed.folder);
  return `The server at ${address} is ready.\n`;
}

function readDescription(path: string): unknown {
  const text = readFileSync(path, 'utf8');
  try {
    return JSON.parse(text);
  } catch (error) {
    // The parser's own message may quote the text, and with it a password.
    const place = /line \d+ column \d+/.exec(String(error))?.[0];
    throw new Failure('refused', `${path} is not valid JSON${place ? ` (${place})` : ''}.`);
  }
}
