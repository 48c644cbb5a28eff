/** Who is signed in where, for the greeting of a terminal. All but the emoji is empty while nobody is. */
export interface TerminalContext {
  user: string;
  port: string;
  client: string;
  stream: string;
  emoji: string;
}

const escapes = { dim: '\u001B[2m', bold: '\u001B[1m', cyan: '\u001B[36m', reset: '\u001B[0m' };
const plain: typeof escapes = { dim: '', bold: '', cyan: '', reset: '' };

export function buildTerminalBanner(context: TerminalContext, coloured: boolean): string[] {
  const { dim, bold, cyan, reset } = coloured ? escapes : plain;
  // Names come from others, and a terminal obeys some characters.
  const harmless = Object.entries(context).map(([name, text]) => [name, text.replace(/\p{Cc}/gu, '')]);
  const { user, port, client, stream, emoji } = Object.fromEntries(harmless) as TerminalContext;
  if (!port) return ['', `  orvik commands available — run ${cyan}'orvik help'${reset} for a list`, ''];
  const workspace = `${bold}${emoji && `${emoji} `}${client}${reset}`;
  const commandRow = (command: string, description: string): string => {
    const gap = ' '.repeat(Math.max(4, 40 - command.length));
    return `  ${cyan}${command}${reset}${gap}${dim}${description}${reset}`;
  };
  return [
    '',
    `  ${dim}User:${reset} ${user}    ${dim}Workspace:${reset} ${workspace}`,
    `  ${dim}Stream:${reset} ${stream}    ${dim}Port:${reset} ${port}`,
    `  ${(coloured ? '─' : '-').repeat(52)}`,
    commandRow('orvik describe releasenotes', 'show release notes'),
    commandRow('orvik help', 'show all commands'),
    '',
  ];
}
