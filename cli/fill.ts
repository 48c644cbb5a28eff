/** The fields of a wire record, found by its setters: `setPathsList` becomes `paths`. */
type Values<M> = {
  [
    K in keyof M as K extends `set${infer N}List`
      ? Uncapitalize<N>
      : K extends `set${infer N}`
        ? Uncapitalize<N>
        : never
  ]?: M[K] extends (value: infer V) => void ? V : never;
};

/** Sets the named fields of a wire record and returns it. */
export function fill<M extends object>(record: M, values: Values<M>): M {
  const setters = record as Record<string, (value: unknown) => void>;
  for (const [name, value] of Object.entries(values)) {
    const setter = `set${name[0]!.toUpperCase()}${name.slice(1)}`;
    setters[setter in record ? setter : `${setter}List`]!(value);
  }
  return record;
}
