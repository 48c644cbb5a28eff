import { cmdDescribeConfig, getEnvVarValue } from '../backend/index.ts';
import type { ClientsByRoot } from '../connection/index.ts';
import { canonicalPath, joinPath, pathExists } from '../core/index.ts';

const USUAL_CONFIG_FILE = '.xqconfig';

/** Whether a client workspace that the program has heard of lives in the folder. */
export function isInXQClient(folder: string, clients: ClientsByRoot): boolean {
  return Boolean(clients.get(canonicalPath(folder))?.length);
}

/**
 * Whether the folder belongs to a server, by its settings. Where a client lives that they don't name, somebody has deleted its
 * workspace and made a local one in its place.
 */
export async function isInXQWorkspace(folder: string, clients: ClientsByRoot): Promise<boolean> {
  const config = await cmdDescribeConfig({ workdir: folder }).catch(() => undefined);
  // The client workspace may begin further up. What it is called stands in the file that was found there.
  const hasClient = !config || config.getClient() !== '';
  if (hasClient && (config?.getGetxqconfigfile() || isInXQClient(folder, clients))) return true;
  return pathExists(joinPath(folder, (config && getEnvVarValue(config, 'XQCONFIG')) || USUAL_CONFIG_FILE));
}
