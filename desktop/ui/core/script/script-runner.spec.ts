import { TestBed } from '@angular/core/testing';
import { CommandBus } from '../commands/command-bus.ts';
import { type CommandDescriptor, ValidationOutcome } from '../commands/command-descriptor.ts';
import { CommandId } from '../commands/command-id.ts';
import { DecisionBroker } from '../commands/decision-broker.ts';
import { StateInspector } from '../state/state-inspector.ts';
import { parseScriptCase } from './script-case.ts';
import { ScriptRunner, type ScriptRunResult } from './script-runner.ts';

const state: Record<string, unknown> = {};
/** What each command does. */
const flows: Record<string, () => Promise<boolean>> = {
  'files.open': () => Promise.resolve(true),
  'files.lock': () => Promise.resolve(false),
  'files.sync': () => new Promise(() => {}),
};

beforeEach(() => {
  for (const key of Object.keys(state)) delete state[key];
  TestBed.inject(StateInspector).register({
    stateKey: 'app.status',
    stateDescription: '',
    stateFields: {},
    getStateSnapshot: () => ({ ...state }),
  });
  for (const id of [CommandId.FilesOpen, CommandId.FilesLock, CommandId.FilesSync]) {
    const validate: CommandDescriptor['validate'] = () => ({ outcome: ValidationOutcome.Valid, value: {} });
    TestBed.inject(CommandBus).register(
      { id, title: '', category: 'Files', description: '', payloadSchema: {}, validate },
      () => {
        TestBed.inject(DecisionBroker).reportDetail('paths', () => ['sail']);
        return flows[id]!();
      },
    );
  }
});

function run(...steps: object[]): Promise<ScriptRunResult> {
  const parsed = parseScriptCase({ name: 'case', steps });
  if (parsed.outcome === 'invalid') throw new Error(parsed.error);
  return TestBed.inject(ScriptRunner).run(parsed.value, 12.345);
}

it('checks results and states after each command', async () => {
  state['busy'] = false;
  const result = await run({
    command: 'files.open',
    assert: [
      { result: 'details.paths.0', op: 'eq', value: 'sail' },
      { result: 'source', op: 'eq', value: 'script' },
      { state: 'app.status', field: 'busy', op: 'eq', value: true },
      { state: 'app.none', field: 'a', op: 'exists' },
    ],
  });
  expect(result).toMatchObject({ name: 'case', passed: false, abortReason: '', bootToReadyMs: 12.3 });
  const [step] = result.steps;
  expect(step!.assertions.map(({ passed }) => passed)).toEqual([true, true, false, false]);
  expect(step).toMatchObject({ command: 'files.open', status: 'failed', outcome: 'proceeded', message: '' });
  expect(step!.failure).toBe(
    "expected app.status.busy to equal true, got false; StateInspector: no state registered under 'app.none'. Known keys: app.status.",
  );
});

it('ends at an outcome other than "proceeded", which passes only where it was expected', async () => {
  const lock = { command: 'files.lock', expect: { outcome: 'stoppedEarly' } };
  const expected = await run(lock, { command: 'files.open' });
  expect([expected.passed, expected.steps.map(({ status }) => status)]).toEqual([true, ['passed', 'skipped']]);
  const surprised = await run({ command: 'files.lock' }, { command: 'files.open' });
  expect([surprised.passed, surprised.steps.map(({ status }) => status)]).toEqual([false, ['failed', 'skipped']]);
  expect(surprised.steps[0]!.failure).toBe(
    "expected outcome 'proceeded', got 'stoppedEarly': The command stopped before completing, without reporting a reason.",
  );
});

it('waits for a state before the command, and does not run it when that never comes', async () => {
  const open = vi.spyOn(flows, 'files.open');
  const awaits = { command: 'files.open', await: { state: 'app.status', field: 'ready', op: 'exists' } };
  setTimeout(() => (state['ready'] = 1), 20);
  expect((await run(awaits)).passed).toBe(true);
  delete state['ready'];
  const [step] = (await run({ ...awaits, awaitTimeoutMs: 1 })).steps;
  expect(step).toMatchObject({ status: 'failed', message: '', assertions: [] });
  expect(step!.failure).toMatch(/^await predicate never became true: StateInspector.waitFor\('app.status'\) timed out/);
  expect(step).not.toHaveProperty('outcome');
  expect(open).toHaveBeenCalledTimes(1);
});

it.each([
  [{ busyReasons: ['status'] }, '. app.status reports busyReasons: ["status"].'],
  [
    { modalOpen: true, modalNames: ['LoginModal'] },
    '. The step timed out with a modal dialog open. In a headless run nothing can answer one, so the flow will never continue: this path opens a raw dialog instead of raising a DecisionGate, and needs migrating before it can be scripted. Open dialog(s): LoginModal (class names are minified in optimized builds).',
  ],
])('says what a command that never ends waits for: %o', async (status, reason) => {
  Object.assign(state, status);
  const { passed, steps } = await run({ command: 'files.sync', timeoutMs: 1 }, { command: 'files.open' });
  expect([passed, steps.map((step) => step.status)]).toEqual([false, ['timedOut', 'skipped']]);
  expect(steps[0]!.failure).toBe(`command 'files.sync' did not finish within 1ms${reason}`);
});
