/** The address under which a page can show a file of the disk. */
export function fileUrl(path: string): string {
  const escaped = encodeURI(path).replaceAll('#', '%23').replaceAll('?', '%3F');
  return `file://${path.startsWith('/') ? '' : '/'}${escaped}`;
}
