import { findUpwards } from '../files.ts';
import { absolute } from '../paths.ts';
import { configName, type Given } from '../settings.ts';

/** Where a folder has a server, lets the versions and the server hear of each other. Most have none: then no more is loaded. */
export async function meetServer(input: Given): Promise<void> {
  if (findUpwards(absolute(input.workdir), configName(input)))
    await (await import('../exchange/standing.ts')).meetServer(input);
}

/** Wraps a command that brings versions into the folder. The server has to know before and afterwards what lies there. */
export const placing =
  <I extends Given, R>(run: (input: I) => Promise<R>) =>
  async (input: I): Promise<R> => {
    await meetServer(input);
    try {
      return await run(input);
    } finally {
      await meetServer(input);
    }
  };
