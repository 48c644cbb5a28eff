import { isWindowsPlatform, joinPath } from '../core/index.ts';
import {
  CreateWorkspaceField,
  type CreateWorkspaceFieldError,
  CreateWorkspaceMode,
  type CreateWorkspaceSession,
  resolveSessionTargetPath,
} from './create-workspace-model.ts';

const LONGEST_NAME = 255;
/** Windows programs stumble over long paths, and a workspace needs room for its files below it. */
const LONGEST_WINDOWS_PATH = 160;

export const ILLEGAL_NAME = 'Illegal characters in workspace name.';
export const MISSING_PARENT_DIR = 'Missing parent directory, please fill all necessary fields.';
export const CLIENT_AT_LOCATION = 'Local directory contains a XQ Workspace, please use different option or location.';

/** The characters that a server keeps for its own paths, and the two names that lead to other folders. */
const illegalName = /[@#*%/]|\.{3}|^\.{1,2}$/;
const illegalOnWindows = /[<>:"\\|?]/;

/** The nearest name that a client may have. */
export const withoutIllegal = (name: string): string => name.split(illegalName).join('_');

const nameError = (message: string): CreateWorkspaceFieldError => ({ message, field: CreateWorkspaceField.Name });

export function maxWorkspaceNameLengthFor(parentDir: string, isInPath: boolean): number {
  if (!isWindowsPlatform() || !isInPath) return LONGEST_NAME;
  const taken = joinPath(parentDir, 'x').length - 1;
  return Math.min(Math.max(LONGEST_WINDOWS_PATH - taken, 0), LONGEST_NAME);
}

/** What is wrong with a name, which its caller has trimmed. */
export function validateWorkspaceName(
  name: string,
  parentDir: string,
  isInPath: boolean,
): CreateWorkspaceFieldError | undefined {
  if (!name) return nameError('Missing workspace name, please fill all necessary fields.');
  const limit = maxWorkspaceNameLengthFor(parentDir, isInPath);
  if (name.length > limit)
    return nameError(`Workspace name must be ${limit} characters or fewer given the chosen location.`);
  if (illegalName.test(name)) return nameError(ILLEGAL_NAME);
  if (isWindowsPlatform() && illegalOnWindows.test(name))
    return nameError('Workspace name contains characters that are not allowed on Windows.');
  return undefined;
}

/** The first thing that keeps a session from going ahead. */
export function validateCreateWorkspaceSession(session: CreateWorkspaceSession): CreateWorkspaceFieldError | undefined {
  const isExisting = session.mode === CreateWorkspaceMode.Existing;
  const problem = validateWorkspaceName(session.name, session.parentDir, session.includeNameInPath && !isExisting);
  if (problem) return problem;
  if (!isExisting && !session.parentDir) return { message: MISSING_PARENT_DIR, field: CreateWorkspaceField.ParentDir };
  if (session.mode !== CreateWorkspaceMode.Single) {
    const missing = missingConnectionPart(session);
    if (missing) return { message: `Invalid connection details, missing ${missing}.`, field: missing };
  } else if (session.hasClientAtLocation) {
    return { message: CLIENT_AT_LOCATION, field: CreateWorkspaceField.ParentDir };
  }
  if (isWindowsPlatform() && !isExisting && resolveSessionTargetPath(session).length > LONGEST_WINDOWS_PATH) {
    const message = 'Workspace path is too long. Choose a shorter parent directory or workspace name.';
    return { message, field: CreateWorkspaceField.ParentDir };
  }
  return undefined;
}

/** The names of these fields are also the words for them. */
function missingConnectionPart(session: CreateWorkspaceSession): CreateWorkspaceField | undefined {
  if (!session.connection?.xquser) return CreateWorkspaceField.User;
  if (!session.connection.xqport) return CreateWorkspaceField.Port;
  // A client that is there already has all the rest.
  if (session.hasClientAtLocation) return undefined;
  if (session.mode === CreateWorkspaceMode.Template)
    return session.template ? undefined : CreateWorkspaceField.Template;
  if (!session.depotName) return CreateWorkspaceField.Depot;
  return session.streamName ? undefined : CreateWorkspaceField.Stream;
}
