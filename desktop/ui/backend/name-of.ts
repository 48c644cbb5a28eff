/** The name under which an enumeration lists a number; nothing for a number that it doesn't list. */
export function nameOf<N extends string>(
  enumeration: { readonly [name in N]?: number },
  value: number | undefined,
): N | undefined {
  return (Object.keys(enumeration) as N[]).find((name) => enumeration[name] === value);
}
