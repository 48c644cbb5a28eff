/** Whether a record holds a value under this key. */
export function hasKey(key: PropertyKey, record: object): boolean {
  return (record as Record<PropertyKey, unknown>)[key] != null;
}
