import { saveAndTrashOld } from '../../core/index.ts';
import { claimForWriting } from '../../server-data/index.ts';
import { isLinked } from '../chat/workspace-path.ts';
import { readWholeText } from '../runs/changelist-files.ts';

/** "changed": the file isn't what the model has seen. */
export type FixOutcome = 'written' | 'link' | 'changed';

/**
 * The content in the form that the file had. A model knows lines, and not how they end; nor does the last line of a block
 * say whether a line end belongs to the file.
 */
export function inFormOf(original: string, content: string): string {
  let text = content;
  if (/\r\n/.test(original) && !/[^\r]\n/.test(original)) text = text.replace(/\r?\n/g, '\r\n');
  const lastBreak = /\r?\n$/.exec(original)?.[0] ?? '';
  if (text !== '' && !text.endsWith('\n')) text += lastBreak;
  return original.startsWith('\ufeff') && !text.startsWith('\ufeff') ? `\ufeff${text}` : text;
}

/** Writes a file of the workspace anew, provided that it still is what the model was shown. */
export async function writeFix(
  workdir: string,
  path: string,
  { shown, content }: { shown: string; content: string },
): Promise<FixOutcome> {
  for (const step of [() => claimForWriting(workdir, path), () => saveAndTrashOld(path, content)]) {
    // Somebody may have saved it while the server was asked.
    if (await isLinked(workdir, path)) return 'link';
    const current = await readWholeText(workdir, path);
    if (current !== shown && current !== content) return 'changed';
    await step();
  }
  return 'written';
}
