import { isDeepStrictEqual } from 'node:util';
import type { Rect } from './app-window.ts';
import { outputOf } from './processes.ts';
import type { X11Display } from './x11-display.ts';

export interface Screens {
  /** Each screen without the system's panels and docks; the first one is the primary. */
  workAreas: Rect[];
  pointer: { x: number; y: number };
}

const macScript = `ObjC.import('AppKit');
  const height = $.NSScreen.screens.js[0].frame.size.height;
  const workAreas = $.NSScreen.screens.js.map(({ visibleFrame: { origin, size } }) =>
    ({ x: origin.x, y: height - origin.y - size.height, width: size.width, height: size.height }));
  const { x, y } = $.NSEvent.mouseLocation;
  JSON.stringify({ workAreas, pointer: { x, y: height - y } })`;

const windowsScript = `Add-Type -AssemblyName System.Windows.Forms
  $areas = [System.Windows.Forms.Screen]::AllScreens | Sort-Object { -not $_.Primary } | ForEach-Object {
    @{ x = $_.WorkingArea.X; y = $_.WorkingArea.Y; width = $_.WorkingArea.Width; height = $_.WorkingArea.Height } }
  $at = [System.Windows.Forms.Cursor]::Position
  @{ workAreas = @($areas); pointer = @{ x = $at.X; y = $at.Y } } | ConvertTo-Json -Depth 3 -Compress`;

/** Assumed in headless runs, and where the system doesn't tell. */
const unknown: Screens = { workAreas: [{ x: 0, y: 0, width: 1920, height: 1080 }], pointer: { x: 0, y: 0 } };

export async function readScreens(display?: X11Display): Promise<Screens> {
  try {
    if (display) {
      const [workAreas, pointer] = await Promise.all([display.workAreas(), display.pointer()]);
      return { workAreas, pointer };
    }
    if (process.platform === 'darwin')
      return JSON.parse(await outputOf('osascript', ['-l', 'JavaScript', '-e', macScript])) as Screens;
    if (process.platform === 'win32')
      return JSON.parse(await outputOf('powershell', ['-NoProfile', '-Command', windowsScript])) as Screens;
  } catch (error) {
    console.error(`Can't read the screens: ${(error as Error).message}`);
  }
  return unknown;
}

type Point = Pick<Rect, 'x' | 'y'>;

/** How far a point is from a screen: nothing for one on it. */
function distance({ x, y }: Point, area: Rect): number {
  const gap = (at: number, start: number, length: number): number => Math.max(start - at, 0, at - start - length);
  return Math.hypot(gap(x, area.x, area.width), gap(y, area.y, area.height));
}

/** The screen under a point, else the one whose edge is nearest. */
export const nearestScreen = ({ workAreas }: { workAreas: readonly Rect[] }, point: Point): Rect =>
  workAreas.toSorted((a, b) => distance(point, a) - distance(point, b))[0]!;

export function centred({ width, height }: Pick<Rect, 'width' | 'height'>, area: Rect): Rect {
  const x = Math.round(area.x + (area.width - width) / 2);
  return { x, y: Math.round(area.y + (area.height - height) / 2), width, height };
}

/** A window with all of it on a screen: smaller if it has to be, and moved by the shortest way. */
function within({ x, y, width, height }: Rect, area: Rect): Rect {
  const size = { width: Math.min(width, area.width), height: Math.min(height, area.height) };
  const nearest = (at: number, first: number, last: number): number => Math.max(first, Math.min(at, last));
  return {
    x: nearest(x, area.x, area.x + area.width - size.width),
    y: nearest(y, area.y, area.y + area.height - size.height),
    ...size,
  };
}

/**
 * Brings a window back that was closed on a larger screen. Others stay where somebody has left them, as long as their buttons can
 * be reached. Where the system magnifies windows, their pixels are larger than those that screens are measured in: `scale` times.
 * So a new window, which is put in the middle of a screen, would stand outside: it is put in the middle again.
 */
export function reachable(bounds: Rect, scale: number, workAreas: readonly Rect[]): Rect {
  const { x, y, width, height } = bounds;
  const middleOf = workAreas.find((area) => isDeepStrictEqual(bounds, centred(bounds, area)));
  const buttons = { x: (x + width) * scale, y: y * scale };
  const rounding = 10;
  const hasButtons = workAreas.some((area) => distance(buttons, area) < rounding);
  const isLow = workAreas.some((area) => height * scale < area.height + rounding);
  if (!middleOf && hasButtons && isLow) return bounds;
  const middle = { x: (x + width / 2) * scale, y: (y + height / 2) * scale };
  const screen = middleOf ?? nearestScreen({ workAreas }, middle);
  const inWindowPixels = (pixels: number): number => Math.floor(pixels / scale);
  const area = {
    x: inWindowPixels(screen.x),
    y: inWindowPixels(screen.y),
    width: inWindowPixels(screen.width),
    height: inWindowPixels(screen.height),
  };
  return within(middleOf ? centred(bounds, area) : bounds, area);
}
