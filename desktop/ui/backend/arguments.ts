/** Connection values for a server command; what is absent or empty comes from the workspace's own settings. */
export interface ConnectionOptions {
  xqport?: string;
  xquser?: string;
  xqcharset?: string;
  xqconfigName?: string;
  xqhost?: string;
  xqclient?: string;
}

/** Most commands work in a folder; without a workspace that is "~". */
export interface InWorkdir {
  workdir: string;
}

/** Splits fixed words at blanks; each value between them is one argument, or a list of them. */
export function command(words: TemplateStringsArray, ...values: (string | readonly string[])[]): string[] {
  return words.flatMap((text, i) => [...text.split(/\s+/).filter(Boolean), ...[values[i] ?? []].flat()]);
}

/** An option with its value; nothing when the value is absent, empty or 0. */
export const option = (name: string, value: string | number | undefined): string[] =>
  value ? [name, String(value)] : [];

export const flag = (name: string, on: boolean | undefined): string[] => (on ? [name] : []);

/** A plain value; nothing when it is absent or empty. */
export const optional = (value: string | undefined): string[] => (value ? [value] : []);

/** The options for a connection. A password is never one: it travels in the child's environment. */
export function buildConnectionArgs(options: ConnectionOptions | undefined): string[] {
  return [
    ...option('--xqport', options?.xqport),
    ...option('--xquser', options?.xquser),
    ...option('--xqcharset', options?.xqcharset),
    ...option('--xqconfig', options?.xqconfigName),
    ...option('--xqhost', options?.xqhost),
    ...option('--xqclient', options?.xqclient),
  ];
}

/** A path that no one can take for an option: a file may be named "--force". */
export const pathArg = (path: string): string => (path.startsWith('-') ? `./${path}` : path);

export const pathArgs = (paths: readonly string[] | undefined): string[] => (paths ?? []).map(pathArg);

/** A name that no one can take for an option. */
export function nameArg(name: string): string {
  if (name.startsWith('-')) throw new Error(`A name can't begin with "-": ${name}`);
  return name;
}
