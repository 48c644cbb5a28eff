import { pathExists } from '../files/file-system.ts';
import { host } from './host.ts';

const MAC_NAMES = ['Blender 4', 'Blender4', 'Blender 3', 'Blender3', 'Blender'];
const REGISTRY_KEY = ['SOFTWARE', 'Classes', 'blendfile', 'shell', 'open', 'command'].join('\\');

async function findOnMac(): Promise<string | null> {
  for (const name of MAC_NAMES) {
    const path = `/Applications/${name}.app/Contents/MacOS/Blender`;
    console.log('[Blender] Checking path:', path);
    if (!(await pathExists(path))) continue;
    console.log('[Blender] Found at:', path);
    return path;
  }
  return null;
}

/** The program inside the command that Windows runs for a scene. */
export function programOfCommand(command: string): string {
  return command.replaceAll('"%1"', '').replaceAll('"', '').replaceAll('blender-launcher.exe.', 'Blender.exe').trim();
}

async function findOnWindows(): Promise<string | null> {
  console.log('[Blender] Checking registry key:', REGISTRY_KEY);
  const command =
    (await host().call('registryValue', 'HKLM', REGISTRY_KEY)) ||
    (await host().call('registryValue', 'HKCU', REGISTRY_KEY));
  if (!command) {
    console.log('[Blender] Registry key not found or empty:', REGISTRY_KEY);
    return null;
  }
  const path = programOfCommand(command);
  console.log('[Blender] Registry resolved path:', path);
  console.log('[Blender] Checking resolved registry path:', path);
  const found = await pathExists(path);
  console.log(found ? '[Blender] Found at:' : '[Blender] Registry path does not exist:', path);
  return found ? path : null;
}

/** Finds an installed Blender. */
export async function findBlender(): Promise<string | null> {
  const { platform } = host().boot;
  if (platform === 'darwin') return findOnMac();
  return platform === 'win32' ? findOnWindows() : null;
}
