import { installNodeHost } from '../../testing/node-host.ts';
import { command } from './command.ts';
import { CommandBus } from './command-bus.ts';
import { InteractionMode, InvocationSource } from './command-descriptor.ts';
import { CommandId } from './command-id.ts';

const ran = vi.fn((_payload: unknown) => Promise.resolve(true));

const sync = command({
  id: CommandId.FilesSync,
  title: 'Sync',
  category: 'Files',
  description: 'Brings files up to date.',
  check({ force }, fields, source) {
    if (force && source !== InvocationSource.Cdp) fields.addProblem(`no 'force' for a ${source} caller`);
  },
  run: ({ workdir, force }) => ran([workdir, force]),
});

it('makes a validator that names every fault in order: fields, unknown fields, then the rules across fields', () => {
  const validate = (payload: unknown, source: InvocationSource) => sync[0].validate!(payload, source);
  const good = { workdir: '/art', patterns: ['.'], force: true, dir: true, rev: '7', interaction: 'promptUser' };
  expect(validate(good, 'cdp')).toEqual({ outcome: 'valid', value: good });
  expect(validate({ ...good, force: undefined }, 'script').outcome).toBe('valid');
  expect(validate({ patterns: [], force: true, forse: 1, interaction: 'promptUser' }, 'script')).toEqual({
    outcome: 'invalid',
    error:
      "'workdir' is required; unknown field: 'forse'. Expected: 'workdir', 'patterns', 'force', 'dir', 'rev', 'interaction'; no 'force' for a script caller",
  });
});

it('knows a workspace by one path, however a calling program writes it', () => {
  installNodeHost();
  const payload = { workdir: '/art//boats/', patterns: [], interaction: 'promptUser' };
  expect(sync[0].validate!(payload, 'script')).toMatchObject({ value: { workdir: '/art/boats' } });
});

it('holds the flow and the views to the fields of a command at compile time', async () => {
  const bus = new CommandBus();
  bus.register(...sync);
  const needed = { workdir: '/art', patterns: [], interaction: InteractionMode.PromptUser };
  await bus.dispatch(CommandId.FilesSync, needed);
  // @ts-expect-error: "forse" is not a field
  await bus.dispatch(CommandId.FilesSync, { ...needed, forse: true });
  // @ts-expect-error: "patterns" may not be left out
  await bus.dispatch(CommandId.FilesSync, { workdir: '/art', interaction: 'promptUser' });
  // @ts-expect-error: "force" is a flag
  await bus.dispatch(CommandId.FilesSync, { ...needed, force: 'yes' });
  // @ts-expect-error: nor is "forse" one for the flow
  command({ id: CommandId.FilesSync, title: '', category: '', description: '', run: ({ forse }) => ran(forse) });
});

it('hands the payload of a dispatch on as it is, past every check', async () => {
  const bus = new CommandBus();
  bus.register({ ...sync[0], when: () => false }, sync[1]);
  const payload = { workdir: '', patterns: [], force: true, interaction: InteractionMode.PromptUser };
  expect(await bus.dispatch(CommandId.FilesSync, payload)).toBe(true);
  expect(ran).toHaveBeenCalledWith(['', true]);
  expect(bus.getAll().map(({ id, agentInvokable }) => [id, agentInvokable])).toEqual([['files.sync', true]]);
});

it('refuses a second owner of a command, and one that nobody owns', async () => {
  const bus = new CommandBus();
  bus.register(...sync);
  expect(() => bus.register(...sync)).toThrow("CommandBus: command 'files.sync' is already registered.");
  expect(bus.getDescriptor('files.lock')).toBeUndefined();
  await expect(bus.dispatch(CommandId.NavigationBack, {})).rejects.toThrow(
    "CommandBus: no handler registered for command 'navigation.back'.",
  );
});

it('lists commands in one order, whichever area comes first', () => {
  const bus = new CommandBus();
  for (const id of [CommandId.StreamRefresh, CommandId.FilesSync, CommandId.VersionCreate])
    bus.register({ ...sync[0], id }, sync[1]);
  expect(bus.getAll().map(({ id }) => id)).toEqual(['version.create', 'files.sync', 'stream.refresh']);
});
