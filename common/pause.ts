const nobodyWakes = new Int32Array(new SharedArrayBuffer(4));

/** Holds this thread for some milliseconds. */
export function pause(milliseconds: number): void {
  Atomics.wait(nobodyWakes, 0, 0, milliseconds);
}
