import { cmdDescribeConfig, getEnvVarValue } from '../backend/index.ts';
import type { ClientsByRoot } from '../connection/index.ts';
import { canonicalPath, joinPath, pathExists } from '../core/index.ts';

const USUAL_CONFIG_FILE = '.xqconfig';

/** Whether a client workspace that the program has heard of lives in the folder. */
export function isInXQClient(folder: string, clients: ClientsByRoot): boolean {
  return Boolean(clients.get(canonicalPath(folder))?.length);
}

/** Whether the folder belongs to a server: as a known client, or by its configuration file. */
export async function isInXQWorkspace(folder: string, clients: ClientsByRoot): Promise<boolean> {
  if (isInXQClient(folder, clients)) return true;
  const config = await cmdDescribeConfig({ workdir: folder }).catch(() => undefined);
  // The client workspace may begin further up. What it is called stands in the file that was found there.
  if (config?.getGetxqconfigfile() && config.getClient()) return true;
  return pathExists(joinPath(folder, (config && getEnvVarValue(config, 'XQCONFIG')) || USUAL_CONFIG_FILE));
}
