import type { AppWindow } from './app-window.ts';

type Method = (number: number, ...args: never[]) => Promise<unknown>;

/** What the host does with objects that a page lends it by number. */
export function pageObjectMethods(window: AppWindow): Record<string, Method> {
  const lent = (number: number): string => `__fromHost('{"object":${Number(number)}}')`;
  const objectId = async (number: number): Promise<string> => (await window.evaluate(lent(number), false))['objectId'];
  return {
    click: (number) => window.evaluate(`${lent(number)}.click()`),
    /** Puts files of this system into a file field, so that the page gets them with their paths. */
    async fillInput(number, files: string[]) {
      await window.command('DOM.setFileInputFiles', { files, objectId: await objectId(number) });
    },
    async pathOfFile(number) {
      return (await window.command('DOM.getFileInfo', { objectId: await objectId(number) }))['path'];
    },
  };
}
