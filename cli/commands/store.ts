import { command } from '../grammar.ts';

export const storeCommands = [
  command({
    words: 'create workspace',
    help: 'Makes a folder a workspace that keeps versions.',
    names: { folder: 'one', store: 'optional' },
    options: { name: { value: 'NAME', help: 'The name shown for the workspace.' } },
    run: async (input) => (await import('../store/workspace.ts')).createWorkspace(input),
  }),
  command({
    words: 'describe repo',
    help: 'Describes the workspace and its store.',
    run: async (input) => (await import('../store/workspace.ts')).describeRepo(input),
  }),
];
