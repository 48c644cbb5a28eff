import assert from 'node:assert/strict';
import { once } from 'node:events';
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { after, test } from 'node:test';
import { FirstQuestions } from './first-questions.ts';
import { startTestShell } from './testing/shell.ts';

const folder = mkdtempSync(join(tmpdir(), 'questions-'));
after(() => rmSync(folder, { recursive: true }));
const note = join(folder, 'note.txt');
const questions = join(folder, 'questions.json');

/** Reads the note in a first window, before and after the page has written a file; the note changes once the page is there. */
async function start(text: string, nextText: string): Promise<unknown> {
  writeFileSync(note, text);
  const host = startTestShell({}, '', { firstQuestions: new FirstQuestions(questions, 60_000) });
  try {
    const window = host.shell.open();
    await once(window, 'loaded');
    writeFileSync(note, nextText);
    return await host.run(
      window,
      `const host = __pageHost, note = ${JSON.stringify(note)};
       const read = async () => [await host.call('readText', note), host.callSync('access', note, 'exists')];
       const before = await read();
       await host.call('writeFile', note + '.other', { text: '' });
       return [...before, ...(await read())]`,
    );
  } finally {
    await host.stop();
  }
}

test('a page has the answers to the questions of the last start, until it changes something itself', async () => {
  assert.deepEqual(await start('one', 'two'), ['two', true, 'two', true]);
  assert.deepEqual(await start('three', 'four'), ['three', true, 'four', true]);
});

test('what changes a file is never asked ahead, and a damaged list costs nothing', async () => {
  writeFileSync(questions, JSON.stringify([JSON.stringify(['remove', note]), JSON.stringify(['readText', note])]));
  assert.deepEqual(Object.values(new FirstQuestions(questions).answer().answers), [
    { value: readFileSync(note, 'utf8') },
  ]);
  writeFileSync(questions, '{"');
  assert.deepEqual(new FirstQuestions(questions).answer().answers, {});
});
