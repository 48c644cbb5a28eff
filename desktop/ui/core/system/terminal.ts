/*
 * Opens the system's terminal in a folder, with the folder of the back end's executable first on
 * the search path. `openTerminalAt` works out both paths, lets the launcher for the platform turn
 * them into a command, and runs that through `spawnCollect`. The launchers differ mainly in how
 * they keep names from being read as commands: a quoted script on macOS, environment variables on
 * Windows, positional arguments on Linux. Failures come back as one error with a text for people.
 */
import { getExecutablePath } from '../../backend/index.ts';
import { joinPath, systemRules, toNativePath } from '../files/paths.ts';
import { environmentValue } from './environment.ts';
import { host } from './host.ts';
import { spawnCollect } from './spawn-collect.ts';
import { buildTerminalBanner, type TerminalContext } from './terminal-banner.ts';

export function openTerminalText(): string {
  return host().boot.platform === 'win32' ? 'Open in Command Prompt' : 'Open in Terminal';
}

/**
 * What a launcher hands to `spawnCollect`. Windows fills in `env` and `cwd`; the other two carry
 * the folder and search path in the script or the arguments.
 */
interface Launch {
  command: string;
  args: string[];
  env?: Record<string, string>;
  cwd?: string;
}

/** A text in single quotes, as a shell of POSIX reads it. */
const shellText = (text: string): string => `'${text.replaceAll("'", `'"'"'`)}'`;

/** The terminal of macOS reads a script that it deletes afterwards. */
async function launchOnMac(folder: string, tools: string, context?: TerminalContext): Promise<Launch> {
  // `printf %b` will read escapes, so backslashes of the texts are doubled first and the lines are
  // then joined by a literal `\n`. A user `ART\nora` thus keeps its backslash, while the joints
  // become line breaks. In the other order the joints would be doubled too.
  const banner =
    context &&
    buildTerminalBanner(context, true)
      .map((line) => line.replaceAll('\\', '\\\\'))
      .join('\\n');
  // The banner has to come last, or `clear` and the sequence that empties the scrollback would
  // wipe it. `"$PATH"` stands outside the single quotes so that the shell fills it in.
  const lines = [
    ...(tools ? [`export PATH=${shellText(tools)}:"$PATH"`] : []),
    `cd ${shellText(folder)}`,
    'clear',
    String.raw`printf '\033[3J'`,
    ...(banner === undefined ? [] : [String.raw`printf '%b\n' ${shellText(banner)}`]),
  ];
  const { tempDir } = host().boot;
  const script = joinPath(tempDir, `orvik-term-${Date.now()}-${crypto.randomUUID().slice(0, 8)}.sh`);
  await host().call('writeFile', script, { text: lines.map((line) => `${line}\n`).join('') }, 'create');
  // Quoted twice: for the shell, and then for the AppleScript string around it, where `"` and `\`
  // need a backslash. `source` runs the script in the window's own shell, so its `cd` and `export`
  // last; a child shell would take them with it when it ends.
  const run = `source ${shellText(script)}; rm -f ${shellText(script)}`.replace(/[\\"]/g, String.raw`\$&`);
  return {
    command: 'osascript',
    args: ['-e', `tell application "Terminal" to do script "${run}"`, '-e', 'tell application "Terminal" to activate'],
  };
}

/**
 * Folder, search path and banner travel beside the command line, so that nothing in them can count as a command. The
 * prompt has its full path: Windows looks for a mere name in the folder first.
 */
function launchOnWindows(folder: string, tools: string, context?: TerminalContext): Launch {
  const banner = context ? buildTerminalBanner(context, false) : [];
  const variables = Object.fromEntries(banner.map((line, at) => [`ORVIK_BANNER_${at}`, line]));
  // The `!` form is filled in after the prompt has parsed the line, so an `&` or `>` in a name is
  // printed and not obeyed. `echo(` prints an empty line, where a bare `echo` would report whether
  // echoing is on.
  const print = banner.map((line, at) => (line ? `echo(!ORVIK_BANNER_${at}!` : 'echo('));
  const prompt = `${environmentValue('SystemRoot') || 'C:\\Windows'}\\System32\\cmd.exe`;
  // The outer prompt merely runs `start`, which takes the empty text as the window's title. The
  // new prompt needs `/v:on` for the `!` variables, prints the banner and ends in another one with
  // `/v:off`, so that a typed `!` is ordinary again, and `/k`, which keeps it open.
  return {
    command: prompt,
    args: ['/d', '/c', 'start', '', prompt, '/v:on', '/c', [...print, `${prompt} /v:off /k`].join('&')],
    env: { ...variables, ...(tools && { PATH: `${tools};${environmentValue('PATH')}` }) },
    cwd: folder,
  };
}

// The terminal outlives this program, but one that fails at once still says why.
const linuxScript = `
for terminal in 'x-terminal-emulator -e' 'gnome-terminal --' 'konsole -e' 'xfce4-terminal -x' 'xterm -e' \
  'ptyxis --' 'kgx --' kitty 'alacritty -e' foot ''; do
  command -v "\${terminal% *}" >/dev/null && break
done
[ "$terminal" ] || { echo 'No terminal program is installed.' >&2; exit 1; }
errors=$(mktemp)
setsid $terminal "$@" >/dev/null 2>"$errors" </dev/null &
for step in 1 2 3 4 5 6 7 8 9 10; do
  kill -0 $! 2>/dev/null || break
  sleep 0.1
done
if kill -0 $! 2>/dev/null; then code=0; else wait $!; code=$?; fi
[ $code = 0 ] || cat "$errors" >&2
rm -f "$errors"
exit $code`;

/**
 * Takes no context, so a terminal on Linux opens without a banner.
 */
function launchOnLinux(folder: string, tools: string): Launch {
  // The login shell has read its profile by now, so a profile can't overwrite this search path. An
  // empty `$1` leaves the path alone, `--` lets a folder start with a dash, and `exec` leaves an
  // interactive shell in place of this one.
  const inside = '[ "$1" ] && export PATH="$1:$PATH"; cd -- "$2"; exec bash';
  // The word after each script becomes its `$0`. So `"$@"` of the outer one starts at `bash -l`,
  // and the inner one finds the tools in `$1` and the folder in `$2`.
  return { command: 'sh', args: ['-c', linuxScript, 'sh', 'bash', '-l', '-c', inside, 'bash', tools, folder] };
}

const MAC_REFUSAL =
  "Orvik isn't allowed to control Terminal. Open System Settings → Privacy & Security → Automation, " +
  'allow Orvik to control Terminal, then try again.';

/** Opens the system's terminal in a folder, with the back end's commands at hand. */
export async function openTerminalAt(folder: string, context?: TerminalContext): Promise<void> {
  const { platform } = host().boot;
  const executable = await getExecutablePath();
  // Empty when no executable is known; the launchers then leave the search path as it is.
  const tools = executable ? toNativePath(systemRules().dirname(executable)) : '';
  const place = toNativePath(folder);
  // Only the macOS launcher is asynchronous, as it writes a file; `await` takes the plain results
  // of the others as well.
  const prepare = { darwin: launchOnMac, win32: launchOnWindows, linux: launchOnLinux }[platform];
  const { command, args, env, cwd } = await prepare(place, tools, context);
  try {
    await spawnCollect(command, args, undefined, { env, cwd });
  } catch (error) {
    const complaint = (error as Error).message.trim();
    // A message of digits alone, such as "3", is taken for an exit code and put into a sentence.
    const text = /^\d+$/.test(complaint) ? `The terminal couldn't be opened (exit code ${complaint}).` : complaint;
    // Either sign is enough, the error number or the wording.
    const refused = platform === 'darwin' && /\(-1743\)|not authorized to send apple events/i.test(text);
    throw new Error(refused ? MAC_REFUSAL : text, { cause: error });
  }
}
