/** The entries of a workspace, which are none before the first. */
export function entriesOf<T>(maps: Map<string, Map<string, T>>, workdir: string): Map<string, T> {
  const known = maps.get(workdir) ?? new Map<string, T>();
  maps.set(workdir, known);
  return known;
}
