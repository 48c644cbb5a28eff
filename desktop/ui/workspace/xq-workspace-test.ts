import { cmdDescribeConfig, getEnvVarValue } from '../backend/index.ts';
import type { ClientsByRoot } from '../connection/index.ts';
import { canonicalPath, joinPath, pathExists } from '../core/index.ts';

const USUAL_CONFIG_FILE = '.xqconfig';

/** Whether a client workspace that the program has heard of lives in the folder. */
export function isInXQClient(folder: string, clients: ClientsByRoot): boolean {
  return Boolean(clients.get(canonicalPath(folder))?.length);
}

/** Whether the folder belongs to a server: as a known client, or by the configuration file in it. */
export async function isInXQWorkspace(folder: string, clients: ClientsByRoot): Promise<boolean> {
  if (isInXQClient(folder, clients)) return true;
  const configFile = await cmdDescribeConfig({ workdir: folder }).then(
    (config) => getEnvVarValue(config, 'XQCONFIG'),
    () => '',
  );
  return pathExists(joinPath(folder, configFile || USUAL_CONFIG_FILE));
}
