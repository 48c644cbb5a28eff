import { filterPorts, filterUsers, storePortsAndUser } from './login-modal-choices.ts';

const pair = (text: string) => {
  const [xqport = '', xquser = ''] = text.split(' ');
  return { xqport, xquser };
};
const known = ['Forge:1666 mira', 'Forge:1666 ann', 'tide:1700 bo'].map(pair);

it.each([
  { workspace: ' ', preset: ' ', starts: ' ' },
  { workspace: 'tide:1700 mira', preset: ' ', starts: 'tide:1700 mira' },
  { workspace: 'tide:1700 bo', preset: 'Forge:1666 ', starts: 'Forge:1666 mira' },
  { workspace: 'tide:1700 bo', preset: 'Forge:1666 ann', starts: 'Forge:1666 ann' },
  { workspace: 'tide:1700 bo', preset: 'new:1 ', starts: 'new:1 bo' },
  { workspace: 'tide:1700 bo', preset: ' eve', starts: 'tide:1700 eve' },
])('in a folder of "$workspace", asked for "$preset", starts with "$starts"', ({ workspace, preset, starts }) => {
  const { xqport, xquser, usersByPort } = storePortsAndUser(known, pair(workspace), pair(preset));
  expect(`${xqport} ${xquser}`).toBe(starts);
  expect([...usersByPort.keys()].slice(0, 2)).toEqual(['Forge:1666', 'tide:1700']);
  if (xqport) expect(usersByPort.get(xqport)).toContain(xquser);
});

it('finds servers in either case, and the users of one server by their exact names', () => {
  const { usersByPort } = storePortsAndUser(known, pair('forge:1 Mira'), pair(' '));
  const ports = [undefined, 'FORGE', '17', 'x'].map((typed) => filterPorts(usersByPort, typed));
  expect(ports).toEqual([['Forge:1666', 'tide:1700', 'forge:1'], ['Forge:1666', 'forge:1'], ['tide:1700'], []]);
  const users = [
    ['Forge:1666', ''],
    ['Forge:1666', 'Mi'],
    ['forge:1', 'Mi'],
    ['forge', ''],
  ].map(([port, text]) => filterUsers(usersByPort, port!, text!));
  expect(users).toEqual([['mira', 'ann'], [], ['Mira'], []]);
});
