import type { RunProgress, StreamedBody } from '../core/index.ts';

const asText = (value: unknown): string | undefined => (typeof value === 'string' ? value : undefined);

/** What a person sees of a sync that runs: a step by its name, or the file that is being fetched. */
export function toSyncProgress({ name }: { name: string }, body: StreamedBody): RunProgress {
  if (name === 'repo.GenericProgress') return { message: asText(body['label']), progress: null };
  const progress = typeof body['progress'] === 'number' ? body['progress'] : null;
  return { message: asText(body['currentFile']), truncateMessage: true, progress };
}
