/** Reads a whole file, or nothing. Only a worker may wait for it like this. */
export function readWhole(address: string): ArrayBuffer | undefined {
  const request = new XMLHttpRequest();
  request.open('GET', address, false);
  request.responseType = 'arraybuffer';
  try {
    request.send();
    return (request.response as ArrayBuffer | null) ?? undefined;
  } catch {
    return undefined;
  }
}
