import { mkdirSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { installNodeHost } from '../../../testing/node-host.ts';
import { filesNear } from './files-near.ts';
import { getControlCount, hexToRgb, type MaterialInput, MaterialInputs, rgbToHex } from './material-inputs.ts';
import { nameAssets } from './viewer/name-assets.ts';
import { addressOfReference, findNearby } from './viewer/scene-files.ts';

it.each([
  ['textures/wood%20old.png', 'file:///art/ship/textures/wood%20old.png'],
  ['..\\rope\\50% #2.png', 'file:///art/rope/50%25%20%232.png'],
  ['C:\\art\\sail.tga', 'file:///C:/art/sail.tga'],
  // Other machines would learn who looks at the scene.
  ['//far/share/sail.png', undefined],
  ['\\\\far\\share\\sail.png', undefined],
  ['https://far/sail.png', undefined],
])('leads from %j to %s', (reference, address) => {
  expect(addressOfReference(reference, 'file:///art/ship/')).toBe(address);
});

it('finds a lost texture by its name, and the likeliest of several', () => {
  const near = ['file:///a/Wood.PNG', 'file:///a/tex/old/wood.png', 'file:///a/tex/sail%20%231.png'];
  const found = (reference: string) => near.indexOf(findNearby(reference, near) ?? '');
  expect([found('D:\\ship\\old\\wood.png'), found('wood.png'), found('sail #1.png'), found('rope.png')]).toEqual([
    1, 0, 2, -1,
  ]);
});

it('names textures by as much of their paths as it takes to tell them apart', () => {
  const references = ['red/skin.png', 'C:\\hull\\blue\\skin.png', 'old/blue/skin.png', 'rope%201.png', 'skin.png'];
  const assets = references.map((originalRef) => ({ found: false, absPath: '', originalRef }));
  expect(nameAssets(assets).map(({ name }) => name)).toEqual([
    'red/skin.png',
    'hull/blue/skin.png',
    'old/blue/skin.png',
    'rope 1.png',
    'skin.png',
  ]);
});

it('looks for textures beside a scene, below it, and in folders for them one level up', async () => {
  const root = installNodeHost().boot.home;
  const names = ['model/ship.fbx', 'model/maps/a.png', 'textures/b.png', 'letters/c.png', 'model/deep/er/d.png'];
  for (const name of names) {
    mkdirSync(dirname(join(root, name)), { recursive: true });
    writeFileSync(join(root, name), '');
  }
  const near = await filesNear(join(root, 'model/ship.fbx'));
  expect(near.map((path) => path.slice(root.length + 1)).sort()).toEqual([names[1], names[0], names[2]]);
});

it('keeps what was put in place of the inputs of a material', () => {
  const inputs = new MaterialInputs();
  const usual = { isVisible: true, widget: 1, mDefaultValue: [0, 0, 0] } as const;
  const vector: MaterialInput = { ...usual, mType: 2, mIdentifier: 'tint', mValue: [0.1, 0.2, 0.3] };
  const image: MaterialInput = { ...usual, isVisible: false, mType: 5, mIdentifier: 'mask', mValue: 0 };
  inputs.setUiControls(new Map([vector, image].map((input) => [input.mIdentifier, input])));
  expect(inputs.uiControls()).toEqual([vector]);
  const before = inputs.overrideValues();
  inputs.changeSliderControl(vector, 1, 0);
  inputs.changeSliderControl(vector, 0, 2);
  inputs.changeSliderControl(image, 1, 0);
  expect([[...inputs.overrideValues()], [...before]]).toEqual([[['tint', [1, 0.2, 0]]], []]);
  inputs.changeControlColor(vector, '#FF8000');
  inputs.changeControlColor(vector, 'orange');
  expect(rgbToHex(inputs.overrideValues().get('tint') as number[])).toBe('#ff8000');
  expect([
    hexToRgb('#12345'),
    getControlCount(9).map(({ name }) => name),
    getControlCount(4),
    getControlCount(6),
  ]).toEqual([undefined, ['X', 'Y', 'Z'], [{ name: '', index: 0 }], []]);
  expect([inputs.getControlValue(vector, 'mValue', 1), inputs.getControlValue(vector, 'mValue', 3)]).toEqual([
    0.2,
    undefined,
  ]);
});
