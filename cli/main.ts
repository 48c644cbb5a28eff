import { readSync } from 'node:fs';
import { commands } from './commands/index.ts';
import { Failure, failureOf } from './failure.ts';
import { findCommand, helpText, parse } from './grammar.ts';
import { answer, answerFailure, report, write } from './reply.ts';

/** The argument list: a JSON list on standard input after "--stdin", else the command line itself. */
async function readArguments(): Promise<string[]> {
  const args = process.argv.slice(2);
  if (args.length !== 1 || args[0] !== '--stdin') return args;
  // The client starts processes ahead of need and writes the arguments later: load what encodes replies meanwhile.
  await import('./frame.ts');
  try {
    const list: unknown = JSON.parse(readInput());
    if (Array.isArray(list) && list.every((each) => typeof each === 'string')) return list;
  } catch {
    // It is refused below like any other input that is no list.
  }
  throw new Failure('invalidArguments', 'Standard input must be a JSON array of strings.');
}

function readInput(): string {
  const parts: Buffer[] = [];
  for (;;) {
    const part = Buffer.allocUnsafe(65536);
    const length = readSync(0, part);
    if (!length) return Buffer.concat(parts).toString();
    parts.push(part.subarray(0, length));
  }
}

/** The format asked for by a list that can't be understood, so that its sender understands the answer. */
function formatOf(args: readonly string[]): string {
  const at = args.findIndex((each) => each.startsWith('--format'));
  return at < 0 ? 'text' : (args[at]!.split('=')[1] ?? args[at + 1] ?? 'text');
}

async function run(): Promise<void> {
  let format = 'text';
  let streams = false;
  try {
    const args = await readArguments();
    format = formatOf(args);
    if (!args.length || args[0] === 'help' || args[0] === '--help') return write(helpText(commands, args.slice(1)));
    const command = findCommand(commands, args);
    if (!command) {
      const words = args.filter((each) => !each.startsWith('-'));
      if (args.includes('--help')) return write(helpText(commands, words));
      throw new Failure('invalidArguments', `There is no command "${words.slice(0, 2).join(' ')}". See: orvik help`);
    }
    streams = command.streams;
    const parsed = parse(command, args);
    format = parsed.format;
    if (parsed.help) return write(helpText(commands, command.words.split(' ')));
    // With sudo, what is written here must stay changeable for the owner of the folder.
    if (process.getuid?.() === 0)
      (await import('./owner.ts')).workAsOwner(command.place?.(parsed.input as never) ?? parsed.input.workdir);
    const quiet = !(streams && format === 'json');
    const reply = await command.run(parsed.input as never, quiet ? () => {} : report);
    await answer(format, command.say && format === 'text' ? await command.say(reply as never) : reply);
  } catch (error) {
    process.exitCode = 1;
    await answerFailure(format, streams, failureOf(error));
  }
}

// Ending here, rather than when nothing is left to do, saves Node from giving back its memory piece by piece.
void run().then(() => process.exit());
