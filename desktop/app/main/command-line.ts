/** The value given to a switch, as "--switch=value" or as the argument after it. */
export function readFlagValue(argv: string[], flag: string): string {
  const joined = argv.find((argument) => argument.startsWith(`${flag}=`));
  if (joined !== undefined) return joined.slice(flag.length + 1);
  const at = argv.indexOf(flag);
  return at < 0 ? '' : (argv[at + 1] ?? '');
}

/** The folder given with "--open-workspace", or the empty text. */
export function workspaceDirFromArgv(argv: string[]): string {
  const value = readFlagValue(argv, '--open-workspace');
  const stands = argv.some((argument) => argument.startsWith('--open-workspace='));
  return !stands && value.startsWith('--') ? '' : value;
}
