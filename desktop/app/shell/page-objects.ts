import type { AppWindow } from './app-window.ts';

type Method = (number: number, ...args: never[]) => Promise<unknown>;

/** Calls that need an object of the page, which the page names by number. */
export function pageObjectMethods(window: AppWindow): Record<string, Method> {
  const lent = (number: number): string => `__fromHost('{"object":${Number(number)}}')`;
  const objectId = async (number: number): Promise<string> => (await window.evaluate(lent(number), false))['objectId'];
  return {
    click: (number) => window.evaluate(`${lent(number)}.click()`),
    /** Fills an `<input type="file">`. */
    async fillInput(number, files: string[]) {
      await window.command('DOM.setFileInputFiles', { files, objectId: await objectId(number) });
    },
    async pathOfFile(number) {
      return (await window.command('DOM.getFileInfo', { objectId: await objectId(number) }))['path'];
    },
  };
}
