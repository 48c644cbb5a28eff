import { RestoreMode } from '../../backend/index.ts';
import { type DecisionGate, destructive, truncateString } from '../../core/index.ts';

const SHOWN_MESSAGE_LENGTH = 50;

export const RESTORE_MODE_GATE = 'version.restore.mode';

export function restoreModeGate(message: string, hasUncommittedChanges: boolean): DecisionGate {
  return {
    id: RESTORE_MODE_GATE,
    title: 'Restore Version',
    prompt: `You are about to restore: ${truncateString(message, SHOWN_MESSAGE_LENGTH)}`,
    facts: { hasUncommittedChanges },
    options: [
      {
        id: RestoreMode.Safe,
        label: 'Safe Restore',
        description: 'Restore the selected version only if your workspace has no uncommitted changes.',
        icon: 'tablerHistory',
        enabled: !hasUncommittedChanges,
        disabledReason: hasUncommittedChanges
          ? 'You have uncommitted changes, please commit or discard them first.'
          : undefined,
      },
      destructive({
        id: RestoreMode.Hard,
        label: 'Discard And Restore',
        description: 'Discards all changes and restores the selected version.',
        icon: 'tablerTrash',
      }),
      destructive({
        id: RestoreMode.KeepNew,
        label: 'Discard changes, keep new files',
        description:
          'Discards modifications to tracked files but leaves untracked new files in place, then restores the selected version.',
        checkboxFor: { label: 'Keep new uncommitted files' },
      }),
    ],
  };
}

export const discardAllGate = (): DecisionGate => ({
  id: 'workspace.discard-all-changes.confirm',
  title: 'Discard Changes',
  prompt:
    'Revert all local changes in the workspace folder. New files will be deleted, modified files will be reverted and deleted files will be restored. This cannot be undone.',
  facts: {},
  options: [
    destructive({
      id: 'discardEverything',
      label: 'Discard Everything',
      description:
        'Revert the whole workspace to your current version. Any work not in a version or submitted is lost.',
      icon: 'tablerTrash',
    }),
  ],
});

/** The facts and result details that name files: one path, or the list. */
export const namedPaths = (paths: string[]): { path: string } | { paths: string[] } =>
  paths.length === 1 ? { path: paths[0]! } : { paths };

/** For files that the current version holds. */
export function discardFilesGate(paths: string[]): DecisionGate {
  const one = paths.length === 1;
  return {
    id: one ? 'workspace.discard-file-changes.confirm' : 'workspace.discard-files-changes.confirm',
    title: one ? `Discard ${paths[0]}` : `Discard ${paths.length} Files`,
    prompt: `Revert all local changes of ${one ? paths[0] : `${paths.length} files`}. The file state of the current version will be restored, and your changes are lost.`,
    facts: namedPaths(paths),
    options: [
      destructive({
        id: 'discardFileChanges',
        label: 'Discard File Changes',
        description: one
          ? 'Revert the file to its state in the current version.'
          : 'Revert the files to their state in the current version.',
        icon: 'tablerTrash',
      }),
    ],
  };
}

/** For files that no version holds yet. */
export function discardAddedFilesGate(paths: string[]): DecisionGate {
  const [path] = paths;
  const one = paths.length === 1;
  return {
    id: one ? 'workspace.discard-file-changes.added' : 'workspace.discard-files-changes.added',
    title: one ? `Discard ${path}` : `Discard ${paths.length} Files`,
    prompt: one
      ? `${path} is newly added, so there is no earlier version to restore. Either keep the file and stop tracking it, or move it to your trash.`
      : `${paths.length} of the selected files are newly added, so there is no earlier version to restore. Either keep them and stop tracking them, or move them to your trash.`,
    facts: namedPaths(paths),
    options: [
      {
        id: 'excludeFile',
        label: one ? 'Exclude the file' : 'Exclude the files',
        description: one
          ? `Keep the file on disk, but stop tracking local changes to ${path}.`
          : 'Keep the files on disk, but stop tracking local changes to them.',
        icon: 'tablerCircleX',
        enabled: true,
      },
      destructive({
        id: 'deleteFile',
        label: one ? 'Delete the file' : 'Delete the files',
        description: one ? `Move ${path} to your trash.` : 'Move the files to your trash.',
        icon: 'tablerTrash',
      }),
    ],
  };
}

export const squashGate = (target: string, isCurrent: boolean): DecisionGate => ({
  id: 'workspace.squash-version.confirm',
  title: 'Squash Version',
  prompt: `This will remove all other versions from your timeline. Make sure you have submitted the changes you want to keep. This cannot be undone.${isCurrent ? '' : ' Your files become those of this version, too; only unsaved changes stay.'}`,
  facts: { target },
  options: [
    destructive({
      id: 'squashToVersion',
      label: 'Squash to Version',
      description: 'Collapse the timeline onto this version and delete the others.',
      icon: 'tablerHistory',
    }),
  ],
});

export const deleteVersionGate = (hash: string): DecisionGate => ({
  id: 'workspace.delete-version.confirm',
  title: 'Delete Version',
  prompt: `Delete local version ${hash}. Its contents are removed from your timeline and cannot be recovered unless they were submitted.`,
  facts: { hash },
  options: [
    destructive({
      id: 'deleteVersion',
      label: 'Delete Version',
      description: 'Remove this version from your local timeline.',
      icon: 'tablerTrash',
    }),
  ],
});
