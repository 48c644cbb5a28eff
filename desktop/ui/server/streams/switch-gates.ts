import { type DecisionGate, destructive, formatBytes } from '../../core/index.ts';
import type { SyncPreview } from '../../server-data/index.ts';

export const SwitchMode = { SquashAndSwitch: 'squashAndSwitch', SwitchAnyway: 'switchAnyway' } as const;

/** Asks what becomes of local versions that the server doesn't have. */
export const localVersionsGate = (versionCount: number, blockingExperimentNames: readonly string[]): DecisionGate => ({
  id: 'stream.switch.local-versions',
  title: 'Local versions on this stream',
  prompt: `This workspace has ${versionCount} versions in its timeline that haven't been submitted. Switching streams with them in place can lead to conflicts later.`,
  facts: { versionCount, blockingExperimentNames },
  options: [
    destructive({
      id: SwitchMode.SquashAndSwitch,
      label: 'Squash versions and switch',
      description: 'Collapses the local versions into one, then switches streams.',
      icon: 'tablerHistory',
      enabled: !blockingExperimentNames.length,
      disabledReason: blockingExperimentNames.length
        ? 'Cannot squash while this workspace has experiments. Once experiments are deleted you can proceed.'
        : undefined,
    }),
    {
      id: SwitchMode.SwitchAnyway,
      label: 'Switch anyway',
      description: 'Keeps the local versions as they are. Might lead to conflicts down the line.',
      icon: 'tablerArrowRight',
      enabled: true,
    },
  ],
});

/** What a sync to the new stream would bring. */
export interface SyncFacts {
  fileCount: number;
  /** Empty when unknown, or nothing. */
  formattedSize: string;
  changelist: string;
  /** Whether anything is known at all. */
  factsComplete: boolean;
}

export function syncFactsOf(preview: SyncPreview | undefined): SyncFacts {
  if (!preview?.getCanSync()) return { fileCount: 0, formattedSize: '', changelist: '', factsComplete: false };
  const sync = preview.getSync();
  const [count, size] = [Number(sync.getTotalfilecount()), Number(sync.getTotalfilesize())];
  return {
    fileCount: Number.isFinite(count) ? count : 0,
    formattedSize: Number.isFinite(size) && size > 0 ? formatBytes(size) : '',
    changelist: sync.getChange(),
    factsComplete: true,
  };
}

export const SYNC_NOW = 'syncNow';

/** Asks whether to get the files of the stream that the workspace is on now. */
export function syncAfterGate(
  stream: string,
  { fileCount, formattedSize, changelist, factsComplete }: SyncFacts,
): DecisionGate {
  const size = formattedSize && ` (${formattedSize})`;
  const amount = factsComplete
    ? `Get the latest ${fileCount} file(s)${size} now?`
    : 'The amount to download could not be determined.';
  return {
    id: 'stream.switch.sync-after',
    title: 'Get latest files',
    prompt: `Switched to ${stream}. Your workspace still holds the previous stream's files. ${amount}`,
    facts: { stream, fileCount, changelist, factsComplete },
    options: [
      {
        id: SYNC_NOW,
        label: 'Get latest',
        description: "Downloads the new stream's files into the workspace.",
        icon: 'tablerArrowDownToArc',
        enabled: true,
      },
      {
        id: 'syncLater',
        label: 'Not now',
        description: 'Leaves the workspace as it is. Files on disk will not match the new stream until you sync.',
        icon: 'tablerCircleX',
        enabled: true,
      },
    ],
  };
}
