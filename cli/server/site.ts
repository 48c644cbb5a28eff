import { existsSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { Failure } from '../failure.ts';
import { realPath } from '../paths.ts';
import { configName, settingsFor, type CommandLine } from '../settings.ts';
import { parseAddress } from './address.ts';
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

/**
 * Tells which folders of a client workspace are those of another one, by the nearest settings: these can lie in a folder around
 * it. What is new there is for other people. Answers with the top folder of theirs, or the empty text.
 */
export function othersFolders({ paths, client, server }: Site): (folder: string) => string {
  const known = new Map([['.', '']]);
  const isNamed = (folder: string): boolean | undefined => {
    const workdir = paths.absolute(folder);
    if (!existsSync(join(workdir, configName({})))) return undefined;
    // What they leave open is as it is around them: defaults and the environment are not about this folder.
    const own = settingsFor({ workdir }).sources.filter(({ source }) => source === 'config');
    const valueOf = (name: string): string | undefined => own.find((setting) => setting.name === name)?.value;
    const [port, name = client.name] = [valueOf('XQPORT'), valueOf('XQCLIENT')];
    const address = port ? parseAddress(port) : server.address;
    return !address || realPath(address.folder) !== realPath(server.address.folder) || name !== client.name;
  };
  const topOf = (folder: string): string => {
    const named = known.has(folder) ? false : isNamed(folder);
    const around = known.get(folder) ?? (named === false ? '' : topOf(dirname(folder)));
    const top = around || (named ? folder : '');
    known.set(folder, top);
    return top;
  };
  return topOf;
}
