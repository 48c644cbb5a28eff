import { ErrorCodeFiles } from '../../backend/index.ts';
import { FileOp } from './file-op.ts';

const unknown = 'Orvik couldn’t determine why this file was skipped.';

const guidance: Readonly<Record<number, string>> = {
  [ErrorCodeFiles.ErrorCodeFiles_NoSuchFile]:
    'Ravelint has no record of a file at this path. Check the path and try again.',
  [ErrorCodeFiles.ErrorCodeFiles_HasExclusiveLock]:
    "This file's type is exclusive-lock (+l), so only one person can have it open at a time. Wait until whoever has it open releases it.",
  [ErrorCodeFiles.ErrorCodeFiles_ExclusiveFileAlreadyOpened]:
    'This file is exclusive-lock (+l) and already open in another workspace. Ask that user to submit or revert it, then try again.',
  [ErrorCodeFiles.ErrorCodeFiles_FileNotOnClient]:
    'This file is tracked by Ravelint but isn’t in your workspace. Sync it to get a local copy.',
  [ErrorCodeFiles.ErrorCodeFiles_CannotAddExistingFile]:
    'This file is already tracked by Ravelint, so it can’t be added again. No action needed.',
  [ErrorCodeFiles.ErrorCodeFiles_FileAlreadyOpen]: 'This file is already checked out, so there is nothing to do here.',
  [ErrorCodeFiles.ErrorCodeFiles_FileNotOpen]: 'This file is not checked out. Check it out first.',
  [ErrorCodeFiles.ErrorCodeFiles_LockedByOther]:
    'This file is locked by another user. Ask them to release the lock, then try again.',
  [ErrorCodeFiles.ErrorCodeFiles_NoPermission]:
    'The Ravelint server doesn’t allow you to open this file (its protections table denies it). Ask your Ravelint administrator for access, then try again.',
  [ErrorCodeFiles.ErrorCodeFiles_ForOthers]:
    'The settings in this folder name another workspace. To send new files in it all the same, check them out by themselves.',
};

/** Where the same reason means something else to whoever gives files back. */
const whenGivingBack: Partial<Record<FileOp, Readonly<Record<number, string>>>> = {
  [FileOp.Revert]: {
    [ErrorCodeFiles.ErrorCodeFiles_FileNotOnClient]:
      'This file isn’t in your workspace, so there are no local changes to discard.',
    [ErrorCodeFiles.ErrorCodeFiles_FileNotOpen]: 'This file isn’t checked out, so there are no changes to discard.',
  },
  [FileOp.Unlock]: {
    [ErrorCodeFiles.ErrorCodeFiles_FileNotOnClient]: 'This file isn’t in your workspace.',
    [ErrorCodeFiles.ErrorCodeFiles_FileNotOpen]: 'This file isn’t locked, so there is nothing to unlock.',
  },
};

/** What a person can do about a file that was left alone. */
export function skipGuidance(reason: number, operation: FileOp): string {
  return whenGivingBack[operation]?.[reason] ?? guidance[reason] ?? unknown;
}
