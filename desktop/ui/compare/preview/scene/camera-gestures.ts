/*
 * Translates pointer, wheel and keyboard events on an element into camera moves and hands each to
 * a callback. It keeps no state of its own: pointer capture tells whether a drag is going on.
 */
import { consume } from '../../../core/index.ts';
import type { CameraMove } from './viewer/viewer-messages.ts';

const KEY_STEP = 0.05;
const ZOOM_STEP = 1.1;
const WHEEL_SPEED = 0.0015;

const keyMoves: Readonly<Record<string, CameraMove>> = {
  ArrowLeft: { turn: [-KEY_STEP, 0] },
  ArrowRight: { turn: [KEY_STEP, 0] },
  ArrowUp: { turn: [0, -KEY_STEP] },
  ArrowDown: { turn: [0, KEY_STEP] },
  '+': { zoom: 1 / ZOOM_STEP },
  '-': { zoom: ZOOM_STEP },
  Home: { reset: true },
};

/** Turns what a person does over a scene into moves: drag to turn, with Shift or another button to shift, wheel to zoom. */
export function followGestures(element: HTMLElement, move: (move: CameraMove) => void): void {
  // With the capture, a drag goes on when the pointer leaves the element.
  element.addEventListener('pointerdown', ({ pointerId }) => element.setPointerCapture(pointerId));
  element.addEventListener('pointermove', ({ pointerId, buttons, shiftKey, movementX, movementY }) => {
    if (!element.hasPointerCapture(pointerId) || !buttons) return;
    // Both axes are divided by the height, so equal distances move equally: 200 pixels of 800 give
    // 0.25.
    const way: [number, number] = [movementX / element.clientHeight, movementY / element.clientHeight];
    move(buttons === 1 && !shiftKey ? { turn: way } : { shift: way });
  });
  element.addEventListener('wheel', (event) => {
    event.preventDefault();
    // The exponential makes steps cancel out: 100 gives about 1.16, and -100 afterwards leads back
    // to 1.
    move({ zoom: Math.exp(event.deltaY * WHEEL_SPEED) });
  });
  element.addEventListener('dblclick', () => move({ reset: true }));
  element.addEventListener('contextmenu', consume);
  element.addEventListener('keydown', (event) => {
    const keyMove = Object.hasOwn(keyMoves, event.key) && keyMoves[event.key];
    if (!keyMove) return;
    consume(event);
    move(keyMove);
  });
}
