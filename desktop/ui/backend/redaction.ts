/** Output and arguments can fill hundreds of megabytes; nobody reads more than their beginning. */
const shownCharacters = 2000;

const cut = (text: string): string => (text.length > shownCharacters ? `${text.slice(0, shownCharacters)}…` : text);

/** Commands whose reply holds tickets or passwords. */
const secretive = ['login', 'list tickets', 'describe ticket', 'describe config'];

/** Arguments without the names of server and user. */
export function redactArgs(args: readonly string[]): string[] {
  const shown = [...args];
  for (let i = 0; i < shown.length - 1; i++)
    if (shown[i] === '--xqport' || shown[i] === '--xquser') shown[i + 1] = '<redacted>';
  return shown;
}

/** Arguments as a message or a log may show them. */
export const shownArgs = (args: readonly string[]): string => cut(redactArgs(args).join(' '));

/** What the back end wrote, as a message or a log may show it. */
export function shownOutput(args: readonly string[], output: Uint8Array): string {
  const [verb, noun] = args;
  if (output.length && secretive.some((command) => command === verb || command === `${verb} ${noun}`))
    return '<withheld>';
  // A character takes four bytes at most.
  return cut(new TextDecoder().decode(output.subarray(0, 4 * shownCharacters + 4)));
}

export const firstLine = (text: string): string => text.split('\n', 1)[0]!.trim();
