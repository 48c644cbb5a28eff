import { getAppData, joinPath } from '../../core/index.ts';

/** The first screen of a window as it was drawn the last time. */
export interface LastScreen {
  /** Another build may draw it in another way. */
  build: string;
  styles: string;
  content: string;
}

/** Marks the button that a person has pressed on it. */
export const PRESSED = 'data-pressed';

export const lastScreenFile = (): string => joinPath(getAppData(), 'last-screen.json');

/** The program's file is named after what is in it. */
export const thisBuild = (): string => document.querySelector('script[src^=main]')?.getAttribute('src') ?? '';
