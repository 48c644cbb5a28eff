import { cutMiddle, fitsLines } from './cut-middle.ts';

/** Every letter is one wide. */
const fits = (text: string): boolean => fitsLines(text, 2, 20, (part) => part.length);

it.each([
  ['boat.png', undefined],
  ['twenty letters wide and as much again', undefined],
  ['a harbour wall at first light.png', undefined],
  ['render_of_the_harbour_final_0012.exr', undefined],
  ['render_of_the_old_harbour_at_night_final_0012.exr', 'render_of_the_old_harbour_a…nal_0012.exr'],
  ['a very long name of a picture that nobody shortened 12.png', 'a very long name of a pictu…tened 12.png'],
  ['👩‍🎨'.repeat(10), `${'👩‍🎨'.repeat(2)}…${'👩‍🎨'.repeat(5)}`],
])('cuts "%s" to %s', (name, cut) => {
  expect(cutMiddle(name, fits)?.join('…')).toBe(cut);
});
