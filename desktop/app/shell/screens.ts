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

/** The screen under a point, else the one whose edge is nearest. */
export function nearestScreen({ workAreas }: Screens, { x, y }: { x: number; y: number }): Rect {
  const gap = (at: number, start: number, length: number): number => Math.max(start - at, 0, at - start - length);
  const distance = (area: Rect): number => Math.hypot(gap(x, area.x, area.width), gap(y, area.y, area.height));
  return workAreas.toSorted((a, b) => distance(a) - distance(b))[0]!;
}
