import { interactionMode, optionalTexts, text, texts, workdir } from './fields.ts';

const interaction = interactionMode(
  "required. 'promptUser' opens the diff viewer; 'callerDecided' opens nothing and reports the file list it would have shown as `diffFiles`.",
);

/** What is compared. Paths narrow a comparison to some files. */
export const diffPayloads = {
  'diff.pending-changelist': { workdir, changelist: text('string. Pending changelist number.'), interaction },
  'diff.pending-paths': { workdir, paths: texts('string[] of DEPOT paths.'), interaction },
  'diff.shelved': {
    workdir,
    changelist: text('string. Shelved changelist number.'),
    paths: optionalTexts('optional string[] of DEPOT paths to narrow to.'),
    interaction,
  },
  'diff.next-version': {
    workdir,
    paths: optionalTexts('optional string[] of workspace-relative paths to narrow to.'),
    interaction,
  },
  'diff.versions': {
    workdir,
    fromHash: text('string. Version to compare from.'),
    toHash: text('string. Version to compare to.'),
    interaction,
  },
  'diff.experiment-against-root': {
    workdir,
    name: text('string. Experiment name to diff against Main.'),
    paths: optionalTexts('optional string[] of experiment-relative paths to narrow to.'),
    interaction,
  },
};
