import { readFileSync } from 'node:fs';
import { command } from '../grammar.ts';

export const generalCommands = [
  command({
    words: '--version',
    help: 'Shows the version of this program.',
    run() {
      const about = readFileSync(new URL('../../package.json', import.meta.url), 'utf8');
      return `${(JSON.parse(about) as { version: string }).version}\n`;
    },
  }),
  command({
    words: 'describe releasenotes',
    help: 'Shows what is new.',
    run: () => readFileSync(new URL('../releasenotes.txt', import.meta.url), 'utf8'),
  }),
];
