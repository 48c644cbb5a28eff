// The numbers by which the back end names a failure, one list for each category of `ErrorCategory`.
// They equal those of the wire schema; only "files" knows two more, the last ones.

export const ErrorCodeInvocation = {
  ErrorCodeInvocation_InvalidArgs: 0,
  ErrorCodeInvocation_InvalidFlags: 1,
  ErrorCodeInvocation_InvalidSpec: 2,
  ErrorCodeInvocation_InvalidInput: 3,
  ErrorCodeInvocation_InvalidWorkdir: 4,
} as const;
export type ErrorCodeInvocation = (typeof ErrorCodeInvocation)[keyof typeof ErrorCodeInvocation];

export const ErrorCodeAuth = {
  ErrorCodeAuth_SessionExpired: 0,
  ErrorCodeAuth_InvalidOrUnsetXQPass: 1,
  ErrorCodeAuth_UserDoesNotExist: 2,
  ErrorCodeAuth_InvalidPassword: 3,
  ErrorCodeAuth_PasswordNotSet: 4,
  ErrorCodeAuth_PasswordExpired: 5,
  ErrorCodeAuth_PasswordTooShort: 6,
  ErrorCodeAuth_PasswordNotComplexEnough: 7,
  ErrorCodeAuth_InitialPasswordsCanOnlyBeSetBySuperUser: 8,
  ErrorCodeAuth_AuthenticationFailed: 9,
} as const;
export type ErrorCodeAuth = (typeof ErrorCodeAuth)[keyof typeof ErrorCodeAuth];

export const ErrorCodeConnection = {
  ErrorCodeConnection_CouldNotConnect: 0,
  ErrorCodeConnection_NoResponse: 1,
  ErrorCodeConnection_ClientNotInWorkspace: 2,
  ErrorCodeConnection_NoClientAtWorkspace: 3,
  ErrorCodeConnection_FirstTimeNeedsTrust: 4,
  ErrorCodeConnection_TrustChangedWarning: 5,
  ErrorCodeConnection_ServerNotUnicodeEnabled: 6,
  ErrorCodeConnection_PartnerExitedUnexpectedly: 7,
  ErrorCodeConnection_ClientUnknown: 8,
  ErrorCodeConnection_NeedsSSLPrefix: 9,
  ErrorCodeConnection_RequireXQCharset: 10,
} as const;
export type ErrorCodeConnection = (typeof ErrorCodeConnection)[keyof typeof ErrorCodeConnection];

export const ErrorCodeFiles = {
  ErrorCodeFiles_Unknown: 0,
  ErrorCodeFiles_NoSuchFile: 1,
  ErrorCodeFiles_NotOpen: 2,
  ErrorCodeFiles_OutOfSync: 3,
  ErrorCodeFiles_HasExclusiveLock: 4,
  ErrorCodeFiles_ExclusiveFileAlreadyOpened: 5,
  ErrorCodeFiles_FileNotOnClient: 6,
  ErrorCodeFiles_CannotAddExistingFile: 7,
  ErrorCodeFiles_FileAlreadyOpen: 8,
  ErrorCodeFiles_FileOpenInDefaultCL: 9,
  ErrorCodeFiles_FileNotOpen: 10,
  ErrorCodeFiles_UnexpectedFilePath: 11,
  ErrorCodeFiles_LockedByOther: 12,
  ErrorCodeFiles_NonUtf8PathData: 13,
  ErrorCodeFiles_NoPermission: 14,
  ErrorCodeFiles_ForOthers: 15,
} as const;
export type ErrorCodeFiles = (typeof ErrorCodeFiles)[keyof typeof ErrorCodeFiles];

export const ErrorCodeSync = {
  ErrorCodeSync_FileOpen: 0,
  ErrorCodeSync_MustResolve: 1,
  ErrorCodeSync_MustResolveLocal: 2,
  ErrorCodeSync_UnsyncedChanges: 3,
} as const;
export type ErrorCodeSync = (typeof ErrorCodeSync)[keyof typeof ErrorCodeSync];

export const ErrorCodeSubmit = {
  ErrorCodeSubmit_VersionSubmitted: 0,
  ErrorCodeSubmit_FilesLocked: 1,
  ErrorCodeSubmit_MustResolve: 2,
  ErrorCodeSubmit_MergesPending: 3,
  ErrorCodeSubmit_NoFilesToSubmit: 4,
  ErrorCodeSubmit_VersionReconciled: 5,
  ErrorCodeSubmit_HasShelvedFiles: 6,
  ErrorCodeSubmit_OpenFilesInShelvedCl: 7,
  ErrorCodeSubmit_NoShelvedFiles: 8,
  ErrorCodeSubmit_XQCodeReviewValidationFailed: 9,
} as const;
export type ErrorCodeSubmit = (typeof ErrorCodeSubmit)[keyof typeof ErrorCodeSubmit];

export const ErrorCodeChangelists = {
  ErrorCodeChangelists_ChangelistUnknown: 0,
  ErrorCodeChangelists_WrongClient: 1,
  ErrorCodeChangelists_HasOpenFiles: 2,
  ErrorCodeChangelists_ChangelistEmpty: 3,
  ErrorCodeChangelists_InvalidNumber: 4,
  ErrorCodeChangelists_EmptyChangelistNumber: 5,
  ErrorCodeChangelists_AlreadyShelved: 6,
} as const;
export type ErrorCodeChangelists = (typeof ErrorCodeChangelists)[keyof typeof ErrorCodeChangelists];

export const ErrorCodeStreams = {
  ErrorCodeStreams_NotFound: 0,
  ErrorCodeStreams_MustReferToClientOrDepot: 1,
  ErrorCodeStreams_AmbiguousStreamResolution: 2,
  ErrorCodeStreams_MustBeginWithSlash: 3,
  ErrorCodeStreams_IncorrectFormat: 4,
  ErrorCodeStreams_NoParent: 5,
  ErrorCodeStreams_NeedsCopyNotMerge: 6,
  ErrorCodeStreams_NeedsMergeNotCopy: 7,
  ErrorCodeStreams_OutstandingMergeChanges: 8,
  ErrorCodeStreams_NoTargetFilesInView: 9,
  ErrorCodeStreams_SpecHasPendingChanges: 10,
  ErrorCodeStreams_NotConfiguredForDirection: 11,
} as const;
export type ErrorCodeStreams = (typeof ErrorCodeStreams)[keyof typeof ErrorCodeStreams];

export const ErrorCodeClients = {
  ErrorCodeClients_NotFound: 0,
  ErrorCodeClients_FilesOpened: 1,
  ErrorCodeClients_MapTwistedForDirs: 2,
  ErrorCodeClients_StaticView: 3,
  ErrorCodeClients_MustCreateClient: 4,
} as const;
export type ErrorCodeClients = (typeof ErrorCodeClients)[keyof typeof ErrorCodeClients];

export const ErrorCodeDepots = {
  ErrorCodeDepots_NotFound: 0,
  ErrorCodeDepots_InvalidName: 1,
} as const;
export type ErrorCodeDepots = (typeof ErrorCodeDepots)[keyof typeof ErrorCodeDepots];

export const ErrorCodeConflicts = {
  ErrorCodeConflicts_NotFound_Local: 0,
  ErrorCodeConflicts_HasUnresolvedLocalConflicts: 1,
  ErrorCodeConflicts_VersionDoesNotHaveToResolved: 2,
  ErrorCodeConflicts_FilepathDoesNotHaveToResolved: 3,
  ErrorCodeConflicts_ConflictTypeDoesNotExist: 4,
} as const;
export type ErrorCodeConflicts = (typeof ErrorCodeConflicts)[keyof typeof ErrorCodeConflicts];

export const ErrorCodeVersions = {
  ErrorCodeVersions_NotFound: 0,
  ErrorCodeVersions_UncommittedChanges: 1,
  ErrorCodeVersions_NoVersions: 2,
} as const;
export type ErrorCodeVersions = (typeof ErrorCodeVersions)[keyof typeof ErrorCodeVersions];

export const ErrorCodeExchanges = {
  ErrorCodeExchanges_NotFound: 0,
  ErrorCodeExchanges_UnexpectedNumberOfExchanges: 1,
  ErrorCodeExchanges_NoExchangeOnFirstVersion: 2,
} as const;
export type ErrorCodeExchanges = (typeof ErrorCodeExchanges)[keyof typeof ErrorCodeExchanges];

export const ErrorCodeXQ = {
  ErrorCodeXQ_UnhandledError: 0,
  ErrorCodeXQ_EmptyResponse: 1,
  ErrorCodeXQ_NotFound: 2,
  ErrorCodeXQ_EmptyStringIsNotAllowed: 3,
  ErrorCodeXQ_InvalidLabel: 4,
  ErrorCodeXQ_InvalidViewMap: 5,
  ErrorCodeXQ_LicenseExpired: 6,
  ErrorCodeXQ_InvalidRevision: 7,
  ErrorCodeXQ_TooManyRowsScanned: 8,
  ErrorCodeXQ_ServiceUserNotAllowed: 9,
} as const;
export type ErrorCodeXQ = (typeof ErrorCodeXQ)[keyof typeof ErrorCodeXQ];
