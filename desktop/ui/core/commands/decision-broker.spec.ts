import { TestBed } from '@angular/core/testing';
import { InteractionMode } from './command-descriptor.ts';
import { DecisionBroker } from './decision-broker.ts';
import { type DecisionGate, GateDialog } from './decision-gate.ts';

const { PromptUser, CallerDecided } = InteractionMode;
const restore: DecisionGate = {
  id: 'version.restore.mode',
  title: 'Restore Version',
  prompt: 'You are about to restore: Crates',
  facts: {},
  options: [
    { id: 'safe', label: 'Safe Restore', enabled: false, disabledReason: 'You have uncommitted changes.' },
    { id: 'keep-new', label: 'Keep new files', enabled: false },
    { id: 'hard', label: 'Discard And Restore', enabled: true },
  ],
};

const choose = vi.fn((_gate: DecisionGate): Promise<string | undefined> => Promise.resolve('hard'));
let broker: DecisionBroker;

beforeEach(() => {
  choose.mockClear();
  TestBed.configureTestingModule({ providers: [{ provide: GateDialog, useValue: { choose } }] });
  broker = TestBed.inject(DecisionBroker);
});

it('asks the person outside a run and in an interactive one, and takes only an answer that is enabled', async () => {
  expect(await broker.decide(restore)).toBe('hard');
  broker.beginScope(PromptUser, { [restore.id]: 'safe' });
  choose.mockResolvedValueOnce('safe').mockResolvedValueOnce(undefined);
  expect([await broker.decide(restore), await broker.decide(restore)]).toEqual([undefined, undefined]);
  expect(choose).toHaveBeenCalledTimes(3);
});

it.each([
  ['hard', undefined],
  ['safe', 'You have uncommitted changes.'],
  ['keep-new', "'keep-new' is not available right now. Enabled: hard"],
  ['gentle', "'gentle' is not an option for 'version.restore.mode'. Available: safe, keep-new, hard"],
])('takes the answer %s of a calling program, or says why not: %s', async (answer, reason) => {
  broker.beginScope(CallerDecided, { [restore.id]: answer });
  expect(await broker.decide(restore)).toBe(reason ? undefined : answer);
  const { rejected, pending } = broker.endScope();
  expect(rejected).toEqual(reason && { gateId: restore.id, reason });
  expect(pending).toBeUndefined();
  expect(choose).not.toHaveBeenCalled();
});

it('keeps the first question that a calling program left open, and forgets the scope at its end', async () => {
  broker.beginScope(CallerDecided);
  await broker.decide(restore);
  await broker.decide({ ...restore, id: 'second' });
  expect(broker.endScope().pending).toBe(restore);
  expect(broker.isInteractive()).toBe(true);
});

it('gathers the details of overlapping interactive runs in the outer one', () => {
  broker.reportDetail('lost', 1);
  broker.beginScope(PromptUser);
  broker.reportDetail('outer', 1);
  broker.beginScope(PromptUser);
  broker.reportDetail('inner', 2);
  expect(broker.getDetail('outer')).toBe(1);
  expect(broker.endScope().details).toEqual({});
  expect(broker.endScope().details).toEqual({ outer: 1, inner: 2 });
  expect(broker.getDetail('outer')).toBeUndefined();
});

it('keeps what views refresh on the side out of the result of another command', () => {
  broker.beginScope(PromptUser, {}, 'session.login');
  broker.reportDetailOf('files.refresh-all', 'refreshResult', 'refreshed');
  broker.reportDetailOf('session.login', 'loginResult', 'signedIn');
  expect(broker.endScope().details).toEqual({ loginResult: 'signedIn' });
});

it.each([
  [[CallerDecided], PromptUser],
  [[PromptUser], CallerDecided],
  [[PromptUser, PromptUser], CallerDecided],
])('while %o run, refuses %s', (open, next) => {
  for (const mode of open) broker.beginScope(mode);
  expect(() => broker.beginScope(next)).toThrow('a non-interactive dispatch is already in progress');
});
