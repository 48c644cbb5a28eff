import { NameChoice } from './name-choice.ts';

type Step = (choice: NameChoice<{ name: string }>) => void;
const type =
  (text: string): Step =>
  (choice) =>
    choice.type(text);
const enter: Step = (choice) => choice.complete();

it.each([
  { does: [type('ha')], text: 'ha', chosen: undefined, offers: ['Harbour', 'harbour'] },
  { does: [type('harbour')], text: 'harbour', chosen: undefined, offers: ['Harbour', 'harbour'] },
  { does: [type('quay')], text: 'quay', chosen: 'quay', offers: ['quay'] },
  { does: [type('Quay')], text: 'Quay', chosen: undefined, offers: ['quay'] },
  { does: [type('q'), enter], text: 'quay', chosen: 'quay', offers: ['Harbour', 'harbour', 'quay'] },
  { does: [type('x'), enter], text: 'x', chosen: undefined, offers: [] },
  // Who has chosen and presses Enter once more doesn't get the first of all.
  { does: [type('q'), enter, enter], text: 'quay', chosen: 'quay', offers: ['Harbour', 'harbour', 'quay'] },
])('holds "$text" and offers $offers', ({ does, text, chosen, offers }) => {
  const choice = new NameChoice();
  choice.entries.set(['Harbour', 'harbour', 'quay'].map((name) => ({ name })));
  for (const step of does) step(choice);
  expect([choice.text(), choice.chosen()?.name, choice.names()]).toEqual([text, chosen, offers]);
});
