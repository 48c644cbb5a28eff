import assert from 'node:assert/strict';
import { test } from 'node:test';
import { baseOf, waitingIn, type Integration } from './interchange.ts';

/** Revisions with one letter each for their content; "-" deleted the file. */
const revisions = (contents: string) =>
  contents.split('').map((letter, i) => ({ rev: i + 1, type: 'text', hash: letter === '-' ? '' : letter }));

/** "1>2" took revision 1 of the giving side into revision 2 of the taking one, "<" the other way; "!" with own changes. */
function integrations(text: string): Integration[] {
  return text
    .split(' ')
    .filter(Boolean)
    .map((each) => {
      const [, giving, arrow, taking, own] = /^(\d)([<>])(\d)(!?)$/.exec(each)!;
      const forth = arrow === '>';
      const [from, to] = forth ? [giving, taking] : [taking, giving];
      return { forth, from: Number(from), to: Number(to), pure: !own };
    });
}

for (const [what, giving, taking, links, waits, base] of [
  ['a new file', 'ab', '', '', [1, 2], ''],
  ['nothing since it was taken', 'a', 'a', '1>1', [], 'a'],
  ['a change since then', 'ab', 'a', '1>1', [2], 'a'],
  ['a deletion', 'a-', 'a', '1>1', [2], 'a'],
  ['a change of a file that is deleted here', 'ab', 'a-', '1>1', [2], 'a'],
  ['the same change on both sides', 'ab', 'ab', '1>1', [], 'a'],
  ['the same file, added on both sides', 'a', 'a', '', [], ''],
  ['a change taken back', 'aba', 'ac', '1>1', [], 'a'],
  // The giving side is a child here, which has merged its parent.
  ['what the child only took over', 'ab', 'ab', '1<1 2<2', [], 'b'],
  ['what the child refused', 'aa', 'ab', '1<1 2<2', [], 'b'],
  ['what the child merged into a change of its own', 'acd', 'ab', '1<1 3<2', [2], 'b'],
  ['what the child changed while merging', 'ad', 'ab', '1<1 2<2!', [2], 'b'],
  ['a parent that went on after the merge', 'acd', 'abe', '1<1 3<2', [2], 'b'],
  ['all that was copied up', 'acd', 'abd', '1<1 3<2 3>3', [], 'd'],
  ['a change after the copy', 'acde', 'abd', '1<1 3<2 3>3', [4], 'd'],
] as const) {
  test(`what waits between streams: ${what}`, () => {
    const pair = { giving: revisions(giving), taking: revisions(taking), integrations: integrations(links) };
    assert.deepEqual([waitingIn(pair).map(({ rev }) => rev), baseOf(pair)?.hash ?? ''], [waits, base]);
  });
}
