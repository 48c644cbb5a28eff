import { Component } from '@angular/core';
import { mount } from '../../testing/mount.ts';
import { installNodeHost } from '../../testing/node-host.ts';
import { DragWindowDirective } from './drag-window.directive.ts';

@Component({ imports: [DragWindowDirective], template: '<header orvikDragWindow></header>' })
class TitleBar {}

it('goes on with a drag when the window could not follow one of its steps', async () => {
  const moves: number[][] = [];
  const moveWindowBy = (...by: number[]): void => {
    if (moves.push(by) === 1) throw new Error('The window is busy.');
  };
  vi.spyOn(console, 'warn').mockReturnValue(undefined);
  installNodeHost({ calls: { moveWindowBy } });
  const page = (await mount(TitleBar)).nativeElement as HTMLElement;
  const bar = page.querySelector('header')!;
  bar.setPointerCapture = () => undefined;
  const point = async (type: string, screenX: number, screenY: number): Promise<void> => {
    bar.dispatchEvent(new PointerEvent(type, { screenX, screenY }));
    await new Promise((resolve) => setTimeout(resolve));
  };
  await point('pointerdown', 10, 10);
  await point('pointermove', 15, 10);
  await point('pointermove', 15, 17);
  expect(moves).toEqual([
    [5, 0],
    [0, 7],
  ]);
});
