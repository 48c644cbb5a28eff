import { Failure } from '../failure.ts';
import { command } from '../grammar.ts';
import { checkRemoval, placing } from './agreement.ts';
import { restoreMode } from './store.ts';

const preview = { help: 'Only check whether it would work once all changes are saved.' };

const unsaved = { help: 'Treat changes that are in no version as saved.' };

export const experimentCommands = [
  command({
    words: 'list experiments',
    help: 'Lists the experiments, Main included.',
    run: async (input) => (await import('../store/experiments.ts')).listExperiments(input),
    say: async (reply) => (await import('../store/terminal.ts')).sayExperiments(reply),
  }),
  command({
    words: 'create experiment',
    help: 'Starts an experiment from the current version and switches to it.',
    names: { name: 'one' },
    options: {
      description: { value: 'TEXT', help: 'A description.' },
      target: { value: 'VERSION', help: 'Start from this version instead; stops if there are changes in the way.' },
      preview,
    },
    run: placing(async (input) => (await import('../store/experiments.ts')).createExperiment(input)),
  }),
  command({
    words: 'use experiment',
    help: 'Switches to an experiment, or to Main when none is named.',
    names: { name: 'optional' },
    options: {
      mode: restoreMode,
      preview: { help: 'Only check whether it would work: in the given mode, or else once all changes are saved.' },
    },
    run: placing(async (input) => (await import('../store/experiments.ts')).useExperiment(input)),
  }),
  command({
    words: 'update experiment',
    help: 'Changes the label, the description or the properties of an experiment.',
    names: { experiment: 'one' },
    options: {
      name: { value: 'LABEL', help: 'The display name.' },
      description: { value: 'TEXT', help: 'A description.' },
      properties: { value: 'KEY=VALUE', many: true, help: 'A property to set.' },
    },
    run: async (input) => (await import('../store/experiments.ts')).updateExperiment(input),
  }),
  command({
    words: 'remove experiment',
    help: 'Removes an experiment with its versions.',
    names: { name: 'one' },
    run: async (input) => {
      await checkRemoval(input);
      return (await import('../store/experiments.ts')).removeExperiment(input);
    },
  }),
  command({
    words: 'diff experiment',
    help: 'Compares an experiment with Main.',
    names: { name: 'one' },
    run: async (input) => (await import('../store/experiment-diff.ts')).diffExperiment(input),
  }),
  command({
    words: 'list conflicts experiment',
    help: 'Lists the files whose changes in Main and in an experiment conflict.',
    names: { name: 'one' },
    options: { unsaved },
    run: async (input) => (await import('../store/experiment-merge.ts')).listExperimentConflicts(input),
  }),
  command({
    words: 'resolve experiment',
    help: 'Chooses which side to keep of files that both Main and an experiment have changed.',
    names: { name: 'one', paths: 'some' },
    options: { mine: { help: 'Keep what Main has.' }, theirs: { help: 'Keep what the experiment has.' }, unsaved },
    run: async (input) => (await import('../store/experiment-merge.ts')).resolveExperiment(input),
  }),
  command({
    words: 'copy experiment',
    help: "Applies an experiment's changes to the files of Main.",
    names: { name: 'one' },
    options: {
      merge: { help: 'Save them as a version of Main right away, even while an experiment is checked out.' },
      mode: restoreMode,
      'create-version': { help: 'Save them as a version right away.' },
      preview: { help: 'Only show what would happen.' },
      unsaved,
      changelist: {
        value: 'NUMBER',
        help: 'Open them in this changelist on the server, or in a new one if none is given.',
      },
      shelve: { value: 'NUMBER', help: 'Shelve them in this changelist, or in a new one if none is given.' },
    },
    run: placing(async (input) => {
      if (input.preview && (input.changelist ?? input.shelve) !== undefined)
        throw new Failure('invalidArguments', 'There is no preview of what goes to the server.');
      if (input.changelist !== undefined)
        return (await import('../exchange/experiment.ts')).copyToChangelist({ ...input, changelist: input.changelist });
      if (input.shelve !== undefined)
        return (await import('../exchange/experiment-shelf.ts')).copyToShelf({ ...input, shelve: input.shelve });
      const { applyExperiment, mergeExperiment } = await import('../store/experiment-merge.ts');
      return input.merge ? mergeExperiment(input) : applyExperiment(input);
    }),
  }),
];
