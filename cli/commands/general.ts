import { readFileSync } from 'node:fs';
import { command } from '../grammar.ts';
import { version } from '../version.ts';

export const generalCommands = [
  command({
    words: '--version',
    help: 'Shows the version of this program.',
    run: () => `${version}\n`,
  }),
  command({
    words: 'describe releasenotes',
    help: 'Shows what is new.',
    run: () => readFileSync(new URL('../releasenotes.txt', import.meta.url), 'utf8'),
  }),
];
