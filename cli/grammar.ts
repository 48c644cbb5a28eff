import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { Failure } from './failure.ts';
import { absolute } from './paths.ts';
import type { Reply, Report } from './reply.ts';

/** An option without `value` is a flag. `many` collects every occurrence. */
export interface Option {
  readonly value?: string;
  readonly many?: true;
  readonly help: string;
}
type Options = Readonly<Record<string, Option>>;

/** How often a positional argument occurs. Only the last of a command may take several. */
type Count = 'one' | 'optional' | 'any' | 'some';
type Names = Readonly<Record<string, Count>>;

type OptionValue<O extends Option> = O extends { many: true }
  ? string[]
  : O extends { value: string }
    ? string | undefined
    : boolean;
type NameValue<C extends Count> = C extends 'one' ? string : C extends 'optional' ? string | undefined : string[];

/** What a command gets: its positional arguments, its options under their names on the command line, and the folder. */
export type Input<N extends Names = Names, O extends Options = Options> = {
  readonly [K in keyof N]: NameValue<N[K]>;
} & {
  readonly [K in keyof O]: OptionValue<O[K]>;
} & {
  readonly workdir: string;
  /** Whether that is the current folder because nobody has named one. */
  readonly isHere: boolean;
};

interface Description<N extends Names, O extends Options, R extends Reply> {
  /** The fixed words that select the command: "create version". */
  words: string;
  help: string;
  names?: N;
  options?: O;
  /** The reply is a stream of lines: progress, then one response or one error. */
  streams?: true;
  /** The folder that it is about, if that isn't the workspace. */
  place?(input: Input<N, O>): string | undefined;
  run(input: Input<N, O>, report: Report): R | Promise<R>;
  /** Puts the reply into words for a terminal; without it the fields are listed. */
  say?(reply: R): Promise<string>;
}

export interface Command {
  readonly words: string;
  readonly help: string;
  readonly names: Names;
  readonly options: Options;
  readonly streams: boolean;
  place?(input: never): string | undefined;
  run(input: never, report: Report): Reply | Promise<Reply>;
  say?(reply: never): Promise<string>;
}

export function command<const N extends Names = {}, const O extends Options = {}, R extends Reply = Reply>(
  of: Description<N, O, R>,
): Command {
  return { names: {}, options: {}, streams: false, ...of };
}

const common = {
  workdir: { value: 'DIR', help: 'The workspace folder; the current folder by default.' },
  format: { value: 'FORMAT', help: 'The output format: text, json or proto.' },
  help: { help: 'Shows this help.' },
} as const satisfies Options;

/** The server to talk to, for every command that does; what is left out comes from the settings of the folder. */
export const connection = {
  xqport: { value: 'ADDRESS', help: 'The server, as in localhost:1666.' },
  xquser: { value: 'USER', help: 'The user on the server.' },
  xqcharset: { value: 'CHARSET', help: 'The character set of a Unicode server.' },
  xqconfig: { value: 'NAME', help: 'The name of the settings file.' },
  xqhost: { value: 'HOST', help: "This machine's name on the server." },
  xqclient: { value: 'CLIENT', help: 'The client workspace.' },
} as const satisfies Options;

/** The command that the list begins with: the one with the most words that fit. */
export function findCommand(commands: readonly Command[], args: readonly string[]): Command | undefined {
  const fits = commands.filter(({ words }) => words.split(' ').every((word, i) => args[i] === word));
  return fits.sort((a, b) => b.words.length - a.words.length)[0];
}

/**
 * Parses an argument list. File names may begin with a dash, so what is no option of the command is positional; but whoever
 * adds "--preview" to a command without it must not lose files. An option that takes a value takes the next argument,
 * whatever it looks like.
 */
export function parse(command: Command, args: readonly string[]): { input: Input; format: string; help: boolean } {
  const options: Options = { ...command.options, ...common };
  const given: Record<string, unknown> = {};
  for (const [name, { value, many }] of Object.entries(options)) given[name] = many ? [] : value ? undefined : false;
  const rest: string[] = [];
  const unknown: string[] = [];
  const queue = args.slice(command.words.split(' ').length);
  while (queue.length) {
    const token = queue.shift()!;
    if (token === '--') break;
    const [, name = '', joined] = /^--([\w-]+)(?:=(.*))?$/s.exec(token) ?? [];
    const option = Object.hasOwn(options, name) ? options[name]! : undefined;
    if (!option || (joined !== undefined && !option.value)) {
      rest.push(token);
      if (name) unknown.push(token);
    } else if (!option.value) given[name] = true;
    else {
      const value = joined ?? queue.shift();
      if (value === undefined) throw new Failure('invalidArguments', `--${name} needs a value: ${option.value}.`);
      if (option.many) (given[name] as string[]).push(value);
      else given[name] = value;
    }
  }
  const { format, help, workdir } = given as { format?: string; help: boolean; workdir?: string };
  const place = { workdir: workdir || process.cwd(), isHere: !workdir };
  const wrong = help ? undefined : unknown.find((token) => !existsSync(join(absolute(place.workdir), token)));
  if (wrong)
    throw new Failure('invalidArguments', `There is no option ${wrong} here. If that is a name, put "--" before it.`);
  const input = { ...given, ...place, ...(help ? {} : readNames(command, [...rest, ...queue])) };
  return { input: input as unknown as Input, format: format ?? 'text', help };
}

function readNames(command: Command, values: string[]): Record<string, unknown> {
  const names: Record<string, unknown> = {};
  for (const [name, count] of Object.entries(command.names)) {
    const several = count === 'any' || count === 'some';
    const found = values.splice(0, several ? values.length : 1);
    if (!found.length && (count === 'one' || count === 'some'))
      throw new Failure('invalidArguments', `${name.toUpperCase()} is missing. Usage: ${usage(command)}`);
    names[name] = several ? found : found[0];
  }
  if (values.length)
    throw new Failure('invalidArguments', `Unexpected argument: ${values[0]}. Usage: ${usage(command)}`);
  return names;
}

function usage({ words, names, options }: Command): string {
  const shown = Object.entries(names).map(([name, count]) => {
    const text = name.toUpperCase() + (count === 'any' || count === 'some' ? '...' : '');
    return count === 'optional' || count === 'any' ? `[${text}]` : text;
  });
  return ['orvik', words, ...shown, ...(Object.keys(options).length ? ['[OPTIONS]'] : [])].join(' ');
}

/** The help text of one command, or the list of all commands that begin with the given words. */
export function helpText(commands: readonly Command[], words: readonly string[]): string {
  const one = findCommand(commands, words);
  const start = words.join(' ');
  const group = commands.filter((each) => !start || each.words.startsWith(`${start} `));
  if (one && !group.length) {
    const all: Options = { ...one.options, ...common };
    const options = Object.entries(all).map(([name, { value, help }]): [string, string] => [
      value ? `--${name} ${value}` : `--${name}`,
      help,
    ]);
    return `${one.help}\n\nUsage: ${usage(one)}\n\n${table(options)}\n`;
  }
  if (!group.length) throw new Failure('invalidArguments', `There is no command "${start}". See: orvik help`);
  const rows = group.map((each): [string, string] => [each.words, each.help]);
  return `Orvik keeps versions of a folder and works with XQ servers.\n\nUsage: orvik COMMAND [OPTIONS]\n\n${table(rows.sort(byName))}\n\nMore about one of them: orvik help COMMAND\n`;
}

const byName = ([a]: [string, string], [b]: [string, string]): number => (a < b ? -1 : 1);

function table(rows: [string, string][]): string {
  const width = Math.max(...rows.map(([left]) => left.length));
  return rows.map(([left, right]) => `  ${left.padEnd(width)}  ${right}`).join('\n');
}
