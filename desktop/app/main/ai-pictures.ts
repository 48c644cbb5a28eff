import { randomUUID } from 'node:crypto';
import { lstat, readFile } from 'node:fs/promises';
import { extname } from 'node:path';
import type { AnthropicStreamRequest, ImageBlock, TextBlock } from '../shared/ai-requests.ts';

const MOST_IMAGE_BYTES = 5_242_880;

const mediaTypes: Record<string, ImageBlock['source']['media_type'] | undefined> = {
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.jpeg': 'image/jpeg',
  '.gif': 'image/gif',
  '.webp': 'image/webp',
};

/** Base64 texts by their placeholders in a request, which spares them JSON.stringify. */
export type LongTexts = Map<string, Buffer>;

/**
 * Replaces the paths of pictures in a question by their contents. Reading them here keeps large Base64 texts out of the
 * window, which they would block, and the placeholders keep them out of the host's JSON.
 */
export async function withPictures(
  content: AnthropicStreamRequest['userContent'],
): Promise<{ content: string | (TextBlock | ImageBlock)[]; longTexts: LongTexts }> {
  const longTexts: LongTexts = new Map();
  if (typeof content === 'string') return { content, longTexts };
  const blocks: (TextBlock | ImageBlock)[] = [];
  for (const block of content)
    blocks.push(block.type === 'image-file' ? await readPicture(block.path, longTexts) : block);
  return { content: blocks, longTexts };
}

/** The picture as the service takes it, or a note in its place. */
async function readPicture(path: string, longTexts: LongTexts): Promise<ImageBlock | TextBlock> {
  const mediaType = mediaTypes[extname(path).toLowerCase()];
  try {
    const status = await lstat(path);
    if (mediaType && status.isFile() && status.size <= MOST_IMAGE_BYTES) {
      const data = randomUUID();
      longTexts.set(data, Buffer.from((await readFile(path)).toString('base64'), 'latin1'));
      return { type: 'image', source: { type: 'base64', media_type: mediaType, data } };
    }
  } catch {
    // It has gone, or may not be read.
  }
  return { type: 'text', text: '(image skipped — too large, unreadable, or unsupported)' };
}
