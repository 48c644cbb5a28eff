import { readFileHead } from './file-system.ts';

const SAMPLE_BYTES = 1024;
/** Texts that have viewers of their own. */
const ownViewer = /\.(obj|gltf|svg|fbx)$/i;

/** Whether a sample from the start of a file reads as UTF-8 text. */
export function looksLikeText(sample: Uint8Array): boolean {
  try {
    // `stream` forgives a character that the end of a full sample cuts in two.
    const text = new TextDecoder('utf-8', { fatal: true }).decode(sample, { stream: sample.length >= SAMPLE_BYTES });
    return !text.includes('\0');
  } catch {
    return false;
  }
}

export async function isTextFile(path: string): Promise<boolean> {
  if (ownViewer.test(path)) return false;
  try {
    return looksLikeText(await readFileHead(path, SAMPLE_BYTES));
  } catch {
    return false;
  }
}
