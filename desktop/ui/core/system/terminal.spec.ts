/*
 * Checks the greeting text and how a terminal is launched on macOS, Windows and Linux. The macOS
 * and Windows tests swap the host's `run` for a recorder and inspect the command it was given; the
 * macOS one then runs the written script in bash. The Linux tests keep the real `run` and put a
 * fake terminal on the search path instead. They share a folder whose name holds quotes, a command
 * substitution, `&` and `%`, so a quoting slip shows up as a stray file called `oops`.
 */
import { execFileSync } from 'node:child_process';
import { chmodSync, existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { setExecutablePath } from '../../backend/index.ts';
import { installNodeHost, type NodeHost, type NodeHostOptions } from '../../testing/node-host.ts';
import { plugInBackEnd } from './back-end-launcher.ts';
import { buildTerminalBanner } from './terminal-banner.ts';
import { openTerminalAt } from './terminal.ts';

/**
 * The empty port alone selects the hint, so the emoji here must not show up in it.
 */
const nobody = { user: '', port: '', client: '', stream: '', emoji: '🦊' };
/**
 * The user holds a backslash followed by "n", which `printf %b` would turn into a line break if it
 * weren't doubled, and the client holds a single quote, which would end a quoted shell text early.
 */
const mira = { user: 'ART\\nora', port: 'forge:1666', client: "mira's", stream: '//art/main', emoji: '🦊' };

it('greets with who is signed in where, or with a hint alone', () => {
  expect(buildTerminalBanner(nobody, false)).toEqual([
    '',
    "  orvik commands available — run 'orvik help' for a list",
    '',
  ]);
  // Without an emoji the workspace must not start with a stray space. The gaps fill a column of
  // 40: 27 characters of command leave 13 spaces, 10 leave 30.
  const lines = buildTerminalBanner({ ...mira, emoji: '' }, false);
  expect(lines.slice(1)).toEqual([
    "  User: ART\\nora    Workspace: mira's",
    '  Stream: //art/main    Port: forge:1666',
    `  ${'-'.repeat(52)}`,
    `  orvik describe releasenotes${' '.repeat(13)}show release notes`,
    `  orvik help${' '.repeat(30)}show all commands`,
    '',
  ]);
  expect(buildTerminalBanner(mira, true)[1]).toContain("\u001B[1m🦊 mira's\u001B[0m");
});

/** A host whose programs are only written down, and a folder with a name that shells would love to read. */
function prepare(options: NodeHostOptions): { node: NodeHost; folder: string; tools: string; ran: unknown[][] } {
  const node = installNodeHost(options);
  const folder = `${node.boot.home}/it's $(touch oops) & "100%"`;
  const tools = `${node.boot.home}/my tools`;
  for (const path of [folder, tools]) mkdirSync(path);
  plugInBackEnd();
  // The launchers put the folder of this executable on the search path, which is how `tools` gets
  // there.
  setExecutablePath(`${tools}/orvik`);
  const ran: unknown[][] = [];
  const done = { code: 0, signal: null, pid: 1, stdout: new Uint8Array(), stderr: new Uint8Array() };
  // Nothing is started: the call is noted and reported as a success, so `openTerminalAt` resolves.
  node.run = async (command, args, _limit, settings) => {
    ran.push([command, args, settings]);
    return done;
  };
  return { node, folder, tools, ran };
}
// The path outlives a test, so it is cleared for the next one.
afterEach(() => setExecutablePath(undefined));

it('hands the terminal of macOS a script that takes every text as it stands', async () => {
  const { node, folder, tools, ran } = prepare({ boot: { platform: 'darwin' } });
  await openTerminalAt(folder, mira);
  const [[command, args]] = ran as [[string, string[]]];
  expect([command, args[2], args[3]]).toEqual(['osascript', '-e', 'tell application "Terminal" to activate']);
  // The back-reference demands that the script which is deleted is the one that was read.
  const script = /source '([^']+)'; rm -f '\1'"$/.exec(args[1]!)![1]!;
  // `printf` repeats its format for each further argument, so this prints one "at" line for the
  // folder and one for the search path. It runs after the script in the same shell and so sees its
  // `cd` and `export`.
  const probe = `TERM=dumb; . '${script}'; printf 'at %s\\n' "$PWD" "$PATH"`;
  // Starting in the home folder matters: a substitution that ran while `cd` was being read would
  // leave `oops` there.
  const output = execFileSync('bash', ['-c', probe], { cwd: node.boot.home, encoding: 'utf8' });
  expect(output).toContain(buildTerminalBanner(mira, true).join('\n'));
  expect(output).toContain(`at ${folder}\nat ${tools}:`);
  expect(existsSync(`${node.boot.home}/oops`)).toBe(false);

  const refusal = new TextEncoder().encode(
    'execution error: Not authorized to send Apple events to Terminal. (-1743)\n',
  );
  node.run = async () => ({ code: 1, signal: null, pid: 1, stdout: new Uint8Array(), stderr: refusal });
  await expect(openTerminalAt(folder)).rejects.toThrow(/^Orvik isn't allowed to control Terminal\./);
});

it('keeps every text out of the command line on Windows', async () => {
  // The names are spelt in other cases than the launcher asks for, and must be found all the same.
  const { folder, ran } = prepare({ boot: { platform: 'win32', env: { Path: 'C:\\Windows', SYSTEMROOT: 'D:\\Win' } } });
  await openTerminalAt(folder, mira);
  const [[command, args, { env, cwd }]] = ran as [[string, string[], { env: Record<string, string>; cwd: string }]];
  const prompt = 'D:\\Win\\System32\\cmd.exe';
  expect([command, args[4]]).toEqual([prompt, prompt]);
  expect(args.join(' ')).not.toMatch(/oops|mira|forge/);
  expect(cwd).toBe(folder.replaceAll('/', '\\'));
  expect(env['PATH']).toMatch(/\\my tools;C:\\Windows$/);
  // The banner lines are only named in the command, so splitting at `&` can't cut through one of
  // their texts.
  const lines = args.at(-1)!.split('&');
  expect(lines.pop()).toBe(`${prompt} /v:off /k`);
  // Plays the part of the prompt: `echo(!ORVIK_BANNER_1!` becomes the value of that variable, and
  // a bare `echo(` becomes an empty line.
  const printed = lines.map((line) => line.replace('echo(', '').replace(/!(\w+)!/, (_, name: string) => env[name]!));
  expect(printed).toEqual(buildTerminalBanner(mira, false));
});

describe.runIf(process.platform === 'linux')('on Linux', () => {
  let node: NodeHost;
  let folder: string;
  // Read before a test changes it, so that `install` can build on it twice without stacking
  // folders, and `afterEach` can put it back.
  const path = process.env['PATH'];

  /** Puts a terminal on the search path that is this shell script. */
  function install(script: string): void {
    writeFileSync(`${node.boot.home}/x-terminal-emulator`, `#!/bin/sh\n${script}`);
    chmodSync(`${node.boot.home}/x-terminal-emulator`, 0o755);
    // The home folder comes first so that the fake wins over a real terminal; the rest stays, as
    // the launch script needs tools such as `setsid` and `mktemp`.
    process.env['PATH'] = `${node.boot.home}:${path}`;
  }
  beforeEach(() => {
    // `prepare` replaces `run` with its recorder, so a working one is taken from a host installed
    // beforehand and put back afterwards.
    const { run } = installNodeHost();
    ({ node, folder } = prepare({}));
    node.run = run;
  });
  afterEach(() => void (process.env['PATH'] = path));

  it('opens a login shell in the folder, with the back end on its search path', async () => {
    // Does what a terminal does: runs the command, which ends with a shell that reads what is typed.
    install(`shift; echo 'echo "$PWD|$PATH" > "$HOME/seen"' | HOME='${node.boot.home}' "$@"`);
    await openTerminalAt(folder);
    // A string given to `toMatch` is looked for literally, so the `$`, `(` and `)` of the folder
    // don't act as a pattern.
    expect(readFileSync(`${node.boot.home}/seen`, 'utf8')).toMatch(`${folder}|${node.boot.home}/my tools:`);
    // By the time the last shell runs it stands in the folder, so a substitution there would leave
    // its file here and not in the home folder.
    expect(existsSync(`${folder}/oops`)).toBe(false);
  });

  it('says why a terminal did not open, and leaves one that runs alone', async () => {
    install('echo "cannot open display" >&2; exit 3');
    await expect(openTerminalAt(folder)).rejects.toThrow(/^cannot open display$/);
    const terminal = `${node.boot.home}/x-terminal-emulator`;
    // This fake stays open until a `.close` file appears, and leaves `.closed` as proof that it
    // lived to see it.
    install('until [ -e "$0.close" ]; do sleep 0.05; done; echo done > "$0.closed"');
    // Resolves after about a second, the ten steps of the launch script, though the terminal is
    // still running.
    await openTerminalAt(folder);
    writeFileSync(`${terminal}.close`, '');
    await vi.waitFor(() => expect(existsSync(`${terminal}.closed`)).toBe(true));
  });
});
