/** A reference as people read it; some formats write addresses, others paths. */
export function decodeRef(reference: string): string {
  try {
    return decodeURIComponent(reference);
  } catch {
    return reference;
  }
}
