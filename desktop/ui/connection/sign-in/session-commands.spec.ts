import { CommandId } from '../../core/index.ts';
import { sessionCommands, type SessionFlows } from './session-commands.ts';

const password = 'secret-1';

it.each([
  ['script', { interaction: 'promptUser', password }, /^'password' cannot be supplied by a script caller — /],
  ['cdp', { interaction: 'callerDecided', password, sso: true }, /^'password' and 'sso' are mutually exclusive/],
  ['cdp', { interaction: 'callerDecided' }, /^one of 'password' or 'sso' is required/],
  ['cdp', { interaction: 'callerDecided', sso: true, xquser: '' }, /^'xqport' and 'xquser' are required/],
  ['cdp', { interaction: 'callerDecided', password }, undefined],
  ['script', { interaction: 'promptUser' }, undefined],
] as const)('what a %s caller sends is looked at first: %o', (source, fields, refusal) => {
  const [login] = sessionCommands({} as SessionFlows).find(([{ id }]) => id === CommandId.SessionLogin)!;
  const payload = { workdir: '/art', xqport: 'forge:1666', xquser: 'ann', ...fields };
  const result = login.validate!(payload, source);
  expect(result).toMatchObject(refusal ? { error: expect.stringMatching(refusal) } : { value: payload });
});
