import {
  ErrorCodeInvocation,
  ErrorCodeAuth,
  ErrorCodeConnection,
  ErrorCodeFiles,
  ErrorCodeSync,
  ErrorCodeSubmit,
  ErrorCodeChangelists,
  ErrorCodeStreams,
  ErrorCodeClients,
  ErrorCodeDepots,
  ErrorCodeConflicts,
  ErrorCodeVersions,
  ErrorCodeExchanges,
  ErrorCodeXQ,
} from './error-codes.ts';
import { nameOf } from './name-of.ts';

/** The categories that callers ask for by name; the keys of `codes` are all of them. */
export const ErrorCategory = {
  Auth: 'auth',
  Connection: 'connection',
  Files: 'files',
  Sync: 'sync',
  Submit: 'submit',
  Clients: 'clients',
  Versions: 'versions',
  XQ: 'xq',
} as const;

/** Which list gives a code its meaning. */
const codes = {
  invocation: ErrorCodeInvocation,
  auth: ErrorCodeAuth,
  connection: ErrorCodeConnection,
  files: ErrorCodeFiles,
  sync: ErrorCodeSync,
  submit: ErrorCodeSubmit,
  changelists: ErrorCodeChangelists,
  streams: ErrorCodeStreams,
  clients: ErrorCodeClients,
  depots: ErrorCodeDepots,
  conflicts: ErrorCodeConflicts,
  versions: ErrorCodeVersions,
  exchanges: ErrorCodeExchanges,
  xq: ErrorCodeXQ,
};
export type ErrorCategory = keyof typeof codes;

type CodeName = { [C in ErrorCategory]: keyof (typeof codes)[C] }[ErrorCategory];

/** What a person reads for a failure. A code without a text shows the back end's own message. */
const texts: { [name in CodeName]?: string } = {
  ErrorCodeInvocation_InvalidArgs: 'One or more arguments are invalid. Please check the values and try again.',
  ErrorCodeInvocation_InvalidFlags: 'One or more options are invalid. Please check the settings and try again.',
  ErrorCodeInvocation_InvalidSpec: 'The specification format is invalid. Please correct it and try again.',
  ErrorCodeInvocation_InvalidInput: 'The provided input is invalid. Please check the values and try again.',
  ErrorCodeInvocation_InvalidWorkdir: 'This workspace directory is not valid or could not be found.',

  ErrorCodeAuth_SessionExpired: 'Your session has expired. Please sign in again to continue.',
  ErrorCodeAuth_InvalidOrUnsetXQPass: 'You are not signed in. Please sign in to continue.',
  ErrorCodeAuth_UserDoesNotExist: 'This user account does not exist on the server.',
  ErrorCodeAuth_InvalidPassword: 'Incorrect password. Please try again.',
  ErrorCodeAuth_PasswordNotSet: 'No password has been set for this account. Please contact your administrator.',
  ErrorCodeAuth_PasswordExpired: 'Your password has expired. Please update your password to continue.',
  ErrorCodeAuth_InitialPasswordsCanOnlyBeSetBySuperUser:
    'Only an administrator can set the initial password for this account. Please contact your administrator.',
  ErrorCodeAuth_AuthenticationFailed: 'Authentication failed. Please check your username and password and try again.',

  ErrorCodeConnection_CouldNotConnect:
    'Could not connect to the Ravelint server. Please check your network connection and server address.',
  ErrorCodeConnection_NoResponse: 'The server is not responding. Please try again or contact your administrator.',
  ErrorCodeConnection_ClientNotInWorkspace:
    'This workspace does not match your Ravelint client root. Please check your workspace settings.',
  ErrorCodeConnection_NoClientAtWorkspace:
    'No Ravelint workspace was found at this location. Please set up a workspace first.',
  ErrorCodeConnection_ClientUnknown:
    'Your Ravelint workspace is not recognized by the server. It may have been deleted or renamed. Please check your workspace settings.',
  ErrorCodeConnection_FirstTimeNeedsTrust:
    'This is your first time connecting to this SSL server. You need to establish trust before continuing.',
  ErrorCodeConnection_TrustChangedWarning:
    "The server's identity has changed. You need to re-establish trust before connecting.",
  ErrorCodeConnection_ServerNotUnicodeEnabled:
    'Your character encoding does not match the server configuration. Please contact your administrator.',
  ErrorCodeConnection_PartnerExitedUnexpectedly:
    'The connection to the server was interrupted unexpectedly. Please try again.',
  ErrorCodeConnection_NeedsSSLPrefix:
    'This server requires a secure (SSL) connection. Add the "ssl:" prefix to the server address (for example ssl:hostname:1666).',

  ErrorCodeFiles_NoSuchFile: 'The file could not be found. It may not exist or may not be tracked in this workspace.',
  ErrorCodeFiles_NotOpen: 'This file is not checked out. Check it out before making changes.',
  ErrorCodeFiles_OutOfSync: 'This file is not up to date. Please sync to the latest version before proceeding.',
  ErrorCodeFiles_HasExclusiveLock: 'This file has an exclusive lock that prevents this operation.',
  ErrorCodeFiles_ExclusiveFileAlreadyOpened: 'This file is exclusively locked by another user and cannot be opened.',
  ErrorCodeFiles_FileNotOnClient:
    'This file is tracked by Ravelint but is missing from your local workspace. Please sync to restore it.',
  ErrorCodeFiles_CannotAddExistingFile: 'This file is already tracked by Ravelint and cannot be added again.',
  ErrorCodeFiles_FileAlreadyOpen: 'This file is already checked out.',
  ErrorCodeFiles_FileOpenInDefaultCL: 'This file is already checked out in the default changelist.',
  ErrorCodeFiles_FileNotOpen: 'This file is not checked out. Please check it out before performing this operation.',
  ErrorCodeFiles_UnexpectedFilePath:
    'An unexpected file path was returned by the server. Please contact your administrator.',
  ErrorCodeFiles_NonUtf8PathData:
    "A file or path name contains characters that couldn't be processed. This usually means your Ravelint server or workspace isn't configured for Unicode. Please contact your administrator about enabling Unicode support.",
  ErrorCodeFiles_NoPermission:
    "You don't have permission to do this to the file. Please ask your Ravelint administrator.",
  ErrorCodeFiles_ForOthers: 'The settings in this folder name another workspace, so new files in it stay out.',

  ErrorCodeSync_FileOpen:
    'A file is currently checked out and cannot be updated by a sync. Please revert or shelve the file first.',
  ErrorCodeSync_MustResolve:
    'There are conflicts that must be resolved before syncing. Please resolve them and try again.',
  ErrorCodeSync_MustResolveLocal:
    'There are local conflicts that must be resolved before syncing. Please resolve them and try again.',
  ErrorCodeSync_UnsyncedChanges: 'You have unsynced changes. Please sync to the latest version before proceeding.',

  ErrorCodeSubmit_VersionSubmitted: 'This version has already been submitted.',
  ErrorCodeSubmit_FilesLocked: 'One or more files are locked by another user and cannot be submitted.',
  ErrorCodeSubmit_MustResolve:
    'Could not submit your changelist. Your changes conflict with others. Please resolve all conflicts and try again.',
  ErrorCodeSubmit_MergesPending:
    'Could not submit your changelist. Your changes conflict with others. Please resolve all conflicts and try again.',
  ErrorCodeSubmit_NoFilesToSubmit: 'There are no files to submit. Add files to your changelist before submitting.',
  ErrorCodeSubmit_VersionReconciled: 'This version has already been reconciled.',

  ErrorCodeChangelists_ChangelistUnknown: 'The specified changelist does not exist.',
  ErrorCodeChangelists_WrongClient: 'This changelist belongs to a different workspace and cannot be used here.',
  ErrorCodeChangelists_HasOpenFiles:
    'This changelist has open files and cannot be deleted. Please close or move the files first.',
  ErrorCodeChangelists_ChangelistEmpty: 'No changelist was created because no files could be reconciled.',
  ErrorCodeChangelists_InvalidNumber: 'The changelist number or format is invalid.',
  ErrorCodeChangelists_EmptyChangelistNumber:
    'The operation returned an empty changelist. This can happen when a change contains only deletions.',

  ErrorCodeStreams_NotFound: 'No stream was found matching the given parameters.',
  ErrorCodeStreams_MustReferToClientOrDepot: 'The specified depot or workspace path is missing or does not exist.',
  ErrorCodeStreams_AmbiguousStreamResolution: 'The input matches multiple streams. Please be more specific.',
  ErrorCodeStreams_MustBeginWithSlash: 'The stream path is not in the correct format. Use the format //depot/stream.',
  ErrorCodeStreams_IncorrectFormat: 'The stream path is not in the correct format. Use the format //depot/stream.',

  ErrorCodeClients_NotFound: 'No workspace was found with that name.',
  ErrorCodeClients_FilesOpened:
    'This workspace has open files and cannot be deleted. Please close or revert all files first.',

  ErrorCodeDepots_NotFound: 'No depot was found with that name.',
  ErrorCodeDepots_InvalidName: 'The depot name is not valid. Please use a supported naming format.',

  ErrorCodeConflicts_NotFound_Local: 'The conflict could not be found. It may have already been resolved.',
  ErrorCodeConflicts_HasUnresolvedLocalConflicts:
    'There are unresolved local conflicts. Please resolve them before proceeding.',
  ErrorCodeConflicts_VersionDoesNotHaveToResolved: 'This version does not have any conflicts to resolve.',
  ErrorCodeConflicts_FilepathDoesNotHaveToResolved:
    'This file does not have any local conflicts to resolve for the given version.',
  ErrorCodeConflicts_ConflictTypeDoesNotExist: 'The specified conflict type is not recognized.',

  ErrorCodeVersions_NotFound: 'The specified version could not be found.',
  ErrorCodeVersions_UncommittedChanges:
    'There are uncommitted changes. Please commit or revert them before proceeding.',
  ErrorCodeVersions_NoVersions: 'This workspace has no committed versions yet.',

  ErrorCodeExchanges_NotFound: 'The exchange mapping could not be found.',
  ErrorCodeExchanges_UnexpectedNumberOfExchanges:
    'An unexpected number of exchanges was encountered. Please try again or contact your administrator.',
  ErrorCodeExchanges_NoExchangeOnFirstVersion:
    'The first version in this workspace must be mapped to a server changelist before proceeding.',

  ErrorCodeXQ_EmptyResponse: 'The server returned an empty response. Please try again or contact your administrator.',
  ErrorCodeXQ_NotFound: 'The requested resource could not be found on the server.',
  ErrorCodeXQ_EmptyStringIsNotAllowed: 'A required field cannot be empty. Please provide a valid value.',
  ErrorCodeXQ_InvalidLabel: 'The specified label, changelist, or date is not valid.',
  ErrorCodeXQ_InvalidViewMap: 'The view pattern is not valid. Please check the format and try again.',
  ErrorCodeXQ_LicenseExpired: 'The Ravelint server license has expired. Please contact your administrator.',
  ErrorCodeXQ_TooManyRowsScanned:
    'This operation asked the server for too much data. Please narrow it down to fewer files or a smaller range and try again.',
};

/** The text for a category and code, or the empty text when there is none. */
export function errorTextFor(category: string, code: number): string {
  if (!Object.hasOwn(codes, category)) return '';
  const name = nameOf<CodeName>(codes[category as ErrorCategory], code);
  return (name && texts[name]) ?? '';
}
