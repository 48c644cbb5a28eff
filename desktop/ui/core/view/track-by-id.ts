/** Lets a list keep its rows when only their order changes. */
export function trackById<T>(_position: number, item: { id: T }): T {
  return item.id;
}
