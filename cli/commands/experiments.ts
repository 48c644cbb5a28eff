import { command } from '../grammar.ts';
import { placing } from './standing.ts';
import { restoreMode } from './store.ts';

const preview = { help: 'Only say whether it can be done, once nothing is unsaved any more.' };

const unsaved = { help: 'Take changes that are in no version as if they were saved.' };

export const experimentCommands = [
  command({
    words: 'list experiments',
    help: 'Lists the experiments, Main included.',
    run: async (input) => (await import('../store/experiments.ts')).listExperiments(input),
    say: async (reply) => (await import('../store/terminal.ts')).sayExperiments(reply),
  }),
  command({
    words: 'create experiment',
    help: 'Begins an experiment at the current version and switches to it.',
    names: { name: 'one' },
    options: {
      description: { value: 'TEXT', help: 'What it is about.' },
      target: { value: 'VERSION', help: 'Begin at this version instead; stops when there are changes in the way.' },
      preview,
    },
    run: placing(async (input) => (await import('../store/experiments.ts')).createExperiment(input)),
  }),
  command({
    words: 'use experiment',
    help: 'Switches to an experiment, or to Main when none is named.',
    names: { name: 'optional' },
    options: { mode: restoreMode, preview },
    run: placing(async (input) => (await import('../store/experiments.ts')).useExperiment(input)),
  }),
  command({
    words: 'update experiment',
    help: 'Changes the label, the description or the properties of an experiment.',
    names: { experiment: 'one' },
    options: {
      name: { value: 'LABEL', help: 'The name to show.' },
      description: { value: 'TEXT', help: 'What it is about.' },
      properties: { value: 'KEY=VALUE', many: true, help: 'A property to set.' },
    },
    run: async (input) => (await import('../store/experiments.ts')).updateExperiment(input),
  }),
  command({
    words: 'remove experiment',
    help: 'Removes an experiment with its versions.',
    names: { name: 'one' },
    run: async (input) => (await import('../store/experiments.ts')).removeExperiment(input),
  }),
  command({
    words: 'diff experiment',
    help: 'Compares an experiment with Main.',
    names: { name: 'one' },
    run: async (input) => (await import('../store/experiment-diff.ts')).diffExperiment(input),
  }),
  command({
    words: 'list conflicts experiment',
    help: 'Lists the files that Main and an experiment have changed in ways that exclude each other.',
    names: { name: 'one' },
    options: { unsaved },
    run: async (input) => (await import('../store/experiment-merge.ts')).listExperimentConflicts(input),
  }),
  command({
    words: 'resolve experiment',
    help: 'Chooses the side to keep of files that Main and an experiment have both changed.',
    names: { name: 'one', paths: 'some' },
    options: { mine: { help: 'Keep what Main has.' }, theirs: { help: 'Keep what the experiment has.' }, unsaved },
    run: async (input) => (await import('../store/experiment-merge.ts')).resolveExperiment(input),
  }),
  command({
    words: 'copy experiment',
    help: 'Brings the changes of an experiment into the files of Main.',
    names: { name: 'one' },
    options: {
      merge: { help: 'Make a version of Main of them at once, also while an experiment is checked out.' },
      mode: restoreMode,
      'create-version': { help: 'Make a version of them at once.' },
      preview: { help: 'Only say what would happen.' },
      unsaved,
      changelist: {
        value: 'NUMBER',
        help: 'Open them in this changelist on the server; in a new one when it is empty.',
      },
      shelve: { value: 'NUMBER', help: 'Shelve them in this changelist; in a new one when it is empty.' },
    },
    run: placing(async (input) => {
      if (input.changelist !== undefined)
        return (await import('../exchange/experiment.ts')).copyToChangelist({ ...input, changelist: input.changelist });
      if (input.shelve !== undefined)
        return (await import('../exchange/experiment-shelf.ts')).copyToShelf({ ...input, shelve: input.shelve });
      const { applyExperiment, mergeExperiment } = await import('../store/experiment-merge.ts');
      return input.merge ? mergeExperiment(input) : applyExperiment(input);
    }),
  }),
];
