import { installNodeHost } from '../../testing/node-host.ts';
import { parseScriptCase } from './script-case.ts';

beforeEach(() => {
  installNodeHost({ boot: { env: { ART: '/art' } } });
});

it('reads a case with its defaults, and puts variables into every text', () => {
  const content = {
    name: 'sync',
    vars: { root: '${env:ART}/ship' },
    steps: [
      {
        command: 'workspace.sync',
        payload: { workdir: '${root}/hull', paths: ['${env:ART}${root}'], force: false },
        expect: { outcome: 'stoppedEarly' },
        await: { state: 'app.status', field: 'busy', op: 'eq', value: false },
        assert: [{ result: 'message', op: 'contains', value: '${root}' }],
        timeoutMs: 5,
      },
      { command: 'files.open' },
    ],
  };
  expect(parseScriptCase(content)).toEqual({
    outcome: 'valid',
    value: {
      name: 'sync',
      steps: [
        {
          command: 'workspace.sync',
          payload: { workdir: '/art/ship/hull', paths: ['/art/art/ship'], force: false },
          expectedOutcome: 'stoppedEarly',
          awaitBefore: { kind: 'state', stateKey: 'app.status', path: 'busy', op: 'eq', value: false },
          awaitTimeoutMs: 15_000,
          assertions: [{ kind: 'result', stateKey: '', path: 'message', op: 'contains', value: '/art/ship' }],
          timeoutMs: 5,
        },
        {
          command: 'files.open',
          payload: undefined,
          expectedOutcome: 'proceeded',
          awaitBefore: undefined,
          awaitTimeoutMs: 15_000,
          assertions: [],
          timeoutMs: 60_000,
        },
      ],
    },
  });
});

const command = 'files.open';
it.each<[unknown, string]>([
  [
    [],
    "payload must be an object, got an array; 'name' is required; 'steps' is required; 'steps' must contain at least one step",
  ],
  [
    { name: 'a', step: [], steps: {} },
    "unknown field: 'step'. Expected: 'name', 'vars', 'steps'; 'steps' must be an array; 'steps' must contain at least one step",
  ],
  [
    { name: 'a', vars: { a: 'x', b: '${a}${env:NO}' }, steps: [{ command, payload: '${b}' }] },
    "'vars.b' references 'a', 'env:NO', which are not set. A var may reference ${env:NAME} but not another var.; " +
      "steps[0]: steps[0].payload references '${b}', which is not defined in 'vars' or the environment",
  ],
  [
    { name: 'a', steps: [{ command }, { timeoutMs: '5', expect: { outcome: 'done', x: 1 }, assert: {} }] },
    "steps[1]: 'command' is required; 'timeoutMs' must be a finite number, got \"5\"; " +
      "'expect': 'outcome' must be one of: 'proceeded', 'stoppedEarly', 'unknownCommand', 'notInvocable', 'unavailable', 'invalidPayload', 'threw', 'decisionRequired', got 'done'; unknown field: 'x'. Expected: 'outcome'; " +
      'steps[1].assert must be an array',
  ],
  [
    {
      name: 'a',
      steps: [{ command, await: { result: 'outcome', op: 'exists' }, assert: [{ op: 'exists', state: 's' }] }],
    },
    "steps[0]: steps[0].await must target 'state'; a 'result' predicate has nothing to poll before the command runs.; " +
      "steps[0].assert[0]: 'field' is required alongside 'state'",
  ],
  [
    { name: 'a', steps: [{ command, await: false }] },
    "steps[0]: steps[0].await: payload must be an object, got boolean; 'op' is required (one of: 'eq', 'ne', 'gt', 'gte', 'lt', 'lte', 'contains', 'matches', 'exists'); " +
      "one of 'state' (with 'field') or 'result' is required",
  ],
])('refuses %o', (content, error) => {
  expect(parseScriptCase(content)).toEqual({ outcome: 'invalid', error });
});
