import { gateAnswers, interactionMode, optionalFlag, optionalText, text, texts, workdir } from './fields.ts';

/** Files as the server has them: claims, locks, and bringing them up to date. Paths are from the root of the workspace. */
export const filePayloads = {
  'files.checkout': {
    workdir,
    paths: texts('string[] of workspace-relative paths; a directory is "dir/..."'),
    changelist: optionalText('optional changelist number to open the files into'),
    interaction: interactionMode("required. 'promptUser' shows dialogs; 'callerDecided' requires `answers`."),
    answers: gateAnswers('gate id -> option id. Unanswered gates come back as decisionRequired.'),
  },
  'files.refresh-server-data': { workdir, paths: texts('string[] of workspace-relative file paths, used verbatim') },
  'files.lock': {
    workdir,
    paths: texts('string[] of workspace-relative file paths to lock'),
    interaction: interactionMode("required. 'promptUser' shows the confirmation; 'callerDecided' requires `answers`."),
    answers: gateAnswers(
      "gate id -> option id. 'files.lock.confirm' takes 'lock'. Unanswered gates come back as decisionRequired.",
    ),
  },
  'files.refresh-all': {
    workdir,
    patterns: texts("string[] of workspace-relative patterns. ['.'] for the workspace root."),
    syncedOnly: optionalFlag('optional. Only report files already synced.'),
    clearCache: optionalFlag('optional. Drop the existing cache first rather than merging into it.'),
    dir: optionalFlag('optional. Treat each pattern as a directory and recurse.'),
  },
  'files.refresh-open': {
    workdir,
    pattern: text("string. A single pattern; '...' for the whole workspace."),
    outdatedOnly: optionalFlag('optional. Only report open files that are behind head.'),
  },
  'files.refresh-subdirs': { workdir, directory: text("workspace-relative directory. '.' for the root.") },
  'files.release': {
    workdir,
    paths: texts('string[] of workspace-relative paths'),
    interaction: interactionMode("required. 'promptUser' asks; 'callerDecided' needs `answers`."),
    answers: gateAnswers(
      "gate id to option id. 'files.release.mode' takes 'release' or 'releaseAndDiscard' (destructive — reverts your local changes). Keeping changes on an exclusively-locked file additionally raises 'files.release.exclusive-warning'.",
    ),
  },
  'files.unlock': {
    workdir,
    paths: texts('string[] of workspace-relative paths'),
    interaction: interactionMode("required. 'promptUser' asks; 'callerDecided' needs `answers`."),
    answers: gateAnswers(
      "gate id to option id. 'files.unlock.confirm' takes 'unlock'. An exclusive selection raises the release gates instead.",
    ),
  },
  'files.open': {
    workdir,
    path: text('string, workspace-relative path of the file to open'),
    interaction: interactionMode("required. 'promptUser' shows dialogs; 'callerDecided' requires `answers`."),
    answers: gateAnswers('gate id -> option id. Includes any gate files.checkout raises, since this dispatches it.'),
  },
  'files.sync': {
    workdir,
    patterns: texts('string[] of workspace-relative file paths or patterns to sync'),
    force: optionalFlag(
      'optional. Re-fetches files the server already believes you have, OVERWRITING local modifications to them. Refused from script and console callers.',
    ),
    dir: optionalFlag('optional. Treat each pattern as a directory and sync everything beneath it.'),
    rev: optionalText('optional revision to sync to, e.g. a changelist number. Defaults to head.'),
    interaction: interactionMode(
      "required. 'promptUser' shows the sync preview dialog; 'callerDecided' skips it and syncs with the options given here.",
    ),
  },
  'workspace.sync': {
    workdir,
    changelist: text('string. Changelist number or label to bring the workspace to.'),
    force: optionalFlag(
      'optional. Unclaims your open files and re-downloads them, DISCARDING local modifications. Refused from script and console callers.',
    ),
    stack: optionalFlag(
      'optional. Create a new version on top instead of replacing your base. Defaults to false, matching the dialog.',
    ),
    interaction: interactionMode(
      "required. 'promptUser' shows the sync preview dialog and, on a conflict, the conflict resolver; 'callerDecided' skips both and reports the conflict instead.",
    ),
    answers: gateAnswers(
      'optional. Gate id to option id. Only `workspace.sync.resolve-conflicts` is raised, and answering it `resolveConflicts` still requires an interactive caller — picking a side per file cannot be pre-answered.',
    ),
  },
};
