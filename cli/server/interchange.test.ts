import assert from 'node:assert/strict';
import { test } from 'node:test';
import { stepFor, waitingIn, type Integration, type Pair, type Revision } from './interchange.ts';

/** Revisions with one letter each for their content; "-" deleted the file. */
const revisions = (contents: string): Revision[] =>
  contents.split('').map((letter, i) => ({ rev: i + 1, change: i + 1, content: letter === '-' ? '' : letter }));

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

const pair = (giving: string, taking: string, links: string): Pair => ({
  giving: revisions(giving),
  taking: revisions(taking),
  integrations: integrations(links),
});

for (const [what, giving, taking, links, waits, step] of [
  ['a new file', 'ab', '', '', [1, 2], 'take'],
  ['nothing since it was taken', 'a', 'a', '1>1', [], 'nothing'],
  ['a change since then', 'ab', 'a', '1>1', [2], 'take'],
  ['a deletion', 'a-', 'a', '1>1', [2], 'take'],
  ['changes on both sides', 'ab', 'ac', '1>1', [2], { merge: 1 }],
  ['a change of a file that is deleted here', 'ab', 'a-', '1>1', [2], { merge: 1 }],
  ['the same change on both sides', 'ab', 'ab', '1>1', [], 'nothing'],
  ['the same file, added on both sides', 'a', 'a', '', [], 'nothing'],
  ['different files, added on both sides', 'a', 'b', '', [1], { merge: undefined }],
  ['a change taken back', 'aba', 'ac', '1>1', [], 'nothing'],
  // The giving side is a child here, which has merged its parent.
  ['what the child only took over', 'ab', 'ab', '1<1 2<2', [], 'nothing'],
  ['what the child refused', 'aa', 'ab', '1<1 2<2', [], 'nothing'],
  ['what the child merged into a change of its own', 'acd', 'ab', '1<1 3<2', [2], 'take'],
  ['what the child changed while merging', 'ad', 'ab', '1<1 2<2!', [2], 'take'],
  ['a parent that went on after the merge', 'acd', 'abe', '1<1 3<2', [2], { merge: 2 }],
  ['all that was copied up', 'acd', 'abd', '1<1 3<2 3>3', [], 'nothing'],
  ['a change after the copy', 'acde', 'abd', '1<1 3<2 3>3', [4], 'take'],
] as const) {
  test(`what waits between streams: ${what}`, () => {
    const file = pair(giving, taking, links);
    const found = stepFor(file);
    assert.deepEqual(
      [waitingIn(file).map(({ rev }) => rev), typeof found === 'string' ? found : { merge: found.merge?.rev }],
      [waits, step],
    );
  });
}
