import { Failure } from '../failure.ts';
import { settingsFor, type CommandLine } from '../settings.ts';
import { ClientPaths } from './client-paths.ts';
import { inClient, type ClientSession } from './session.ts';
import { viewOf, type View } from './view.ts';

/** The client workspace of a command, with its view and the way in which the caller names paths. */
export interface Site extends ClientSession {
  view: View;
  paths: ClientPaths;
}

export function openSite(input: CommandLine): Site {
  const settings = settingsFor(input);
  const session = inClient(settings);
  const view = viewOf(session.server, session.client);
  return { ...session, view, paths: new ClientPaths(session.client.root, settings.folder, view) };
}

/** The places that patterns name. */
export function placesOf({ paths, client }: Site, patterns: readonly string[]): string[] {
  return patterns.map((pattern) => {
    const place = paths.find(pattern);
    if (place !== undefined) return place;
    throw new Failure('outsideClientView', `${pattern} lies outside the client workspace "${client.name}".`);
  });
}
