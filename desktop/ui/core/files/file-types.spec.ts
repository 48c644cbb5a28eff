import { writeFileSync } from 'node:fs';
import { installNodeHost } from '../../testing/node-host.ts';
import { PreviewType, previewTypeOf, ViewerMode, viewerModeOf } from './file-types.ts';
import { isExclusiveLockType } from './server-file-type.ts';
import { isTextFile } from './text-file.ts';

it('knows how a file is played and viewed', () => {
  const { IMAGE, VIDEO, AUDIO } = PreviewType;
  expect(['mov', 'opus', 'psd', ''].map(previewTypeOf)).toEqual([VIDEO, AUDIO, IMAGE, IMAGE]);
  const { NONE, IMG_VIEWER, THREE_VIEWER } = ViewerMode;
  expect(['png', 'PNG', 'txt', 'blend', 'constructor'].map(viewerModeOf)).toEqual([
    IMG_VIEWER,
    NONE,
    NONE,
    THREE_VIEWER,
    NONE,
  ]);
});

it('knows which types only one person may open', () => {
  expect(['binary+l', 'text+Sl', 'binary+Fl', 'binary', 'text+k'].map(isExclusiveLockType)).toEqual([
    true,
    true,
    true,
    false,
    false,
  ]);
});

it('tells text from other files by their first kilobyte', async () => {
  const { home } = installNodeHost().boot;
  const cases: [string, string | Uint8Array, boolean][] = [
    ['Notes.TXT', 'Grüße', true],
    ['empty', '', true],
    // The sample ends inside the last character.
    ['long', `${'a'.repeat(1023)}ß${'\0'.repeat(9)}`, true],
    ['zero', 'a\0b', false],
    ['latin', Uint8Array.of(0x47, 0x72, 0xfc, 0xdf, 0x65), false],
    ['cut', Uint8Array.of(0x61, 0xc3), false],
    ['mesh.OBJ', 'v 0 0 0', false],
  ];
  for (const [name, data] of cases) writeFileSync(`${home}/${name}`, data);
  const answers = await Promise.all(cases.map(([name]) => isTextFile(`${home}/${name}`)));
  expect(answers).toEqual(cases.map(([, , text]) => text));
  expect(await isTextFile(home)).toBe(false);
});
