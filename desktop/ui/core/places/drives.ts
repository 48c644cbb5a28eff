import { host } from '../system/host.ts';

/** A mounted file system, as the system's own tools tell of it. */
export interface Drive {
  path: string;
  name: string;
  isUsb: boolean;
  isCard: boolean;
  /** A disk image that was opened like a drive. */
  isImage: boolean;
  isReadOnly: boolean;
}

export interface Volume {
  path: string;
  label: string;
  isCard: boolean;
  isUsb: boolean;
}

interface MacVolume {
  _name?: string;
  mount_point?: string;
  writable?: string;
  physical_drive?: { protocol?: string };
}

interface WindowsVolume {
  path: string;
  name: string | null;
  bus: string | null;
}

// Drive letters without a disk behind them (network, empty card readers) have no bus and drop out.
const windowsScript = [
  '[Console]::OutputEncoding = [Text.Encoding]::UTF8',
  '$bus = @{}',
  'Get-Partition | Where-Object DriveLetter | ForEach-Object {' +
    ' $bus["$($_.DriveLetter):"] = "$((Get-Disk -Number $_.DiskNumber).BusType)" }',
  '$volumes = @(Get-CimInstance Win32_LogicalDisk | ForEach-Object {' +
    ' @{ path = $_.DeviceID + "\\"; name = $_.VolumeName; bus = $bus[$_.DeviceID] } })',
  'ConvertTo-Json -Compress -InputObject $volumes',
].join('; ');

interface DriveLister {
  command: [program: string, ...args: string[]];
  read(output: string): Drive[];
}

export const driveListers: Partial<Record<string, DriveLister>> = {
  darwin: {
    command: ['/usr/sbin/system_profiler', '-json', 'SPStorageDataType'],
    read: (output) =>
      (JSON.parse(output) as { SPStorageDataType: MacVolume[] }).SPStorageDataType.flatMap((volume) => {
        const protocol = volume.physical_drive?.protocol;
        if (!volume.mount_point) return [];
        return {
          path: volume.mount_point,
          name: volume._name ?? '',
          isUsb: protocol === 'USB',
          isCard: protocol === 'Secure Digital',
          isImage: protocol === 'Disk Image',
          isReadOnly: volume.writable === 'no',
        };
      }),
  },
  win32: {
    command: ['powershell.exe', '-NoProfile', '-NonInteractive', '-Command', windowsScript],
    read: (output) =>
      (JSON.parse(output) as WindowsVolume[])
        .filter(({ bus }) => bus)
        .map(({ path, name, bus }) => ({
          path,
          name: name ?? '',
          isUsb: bus === 'USB',
          isCard: bus === 'SD' || bus === 'MMC',
          isImage: false,
          isReadOnly: false,
        })),
  },
};

/** The drives that people would look for, under the names that their system's file manager shows. */
export function volumesOf(platform: string, drives: Drive[]): Volume[] {
  const volumes = new Map<string, Volume>();
  for (const { path, name, isUsb, isCard, isImage, isReadOnly } of drives) {
    if (platform === 'darwin') {
      if ((isImage && isReadOnly) || path.startsWith('/System/') || path.startsWith('/Volumes/Recovery')) continue;
      volumes.set(path, { path, label: name, isCard, isUsb });
    } else if (platform === 'win32') {
      const key = path.replace(/\\$/, '');
      const shown = name || (isUsb ? 'USB Drive' : path === 'C:\\' ? 'Local Drive' : '');
      volumes.set(key, { path: key, label: shown ? `${shown} (${key})` : key, isCard, isUsb });
    }
  }
  return [...volumes.values()].sort((a, b) => a.path.localeCompare(b.path));
}

/** The drives of this machine; none where they can't be listed. */
export async function listVolumes(): Promise<Volume[]> {
  const { platform } = host().boot;
  const lister = driveListers[platform];
  if (!lister) return [];
  try {
    const [program, ...args] = lister.command;
    const { stdout } = await host().run(program, args, 10_000_000);
    return volumesOf(platform, lister.read(new TextDecoder().decode(stdout)));
  } catch (error) {
    console.warn("The drives couldn't be listed.", error);
    return [];
  }
}
