import { spawn, type ChildProcess } from 'node:child_process';
import { createInterface } from 'node:readline';
import { setTimeout as sleep } from 'node:timers/promises';
import { programPath } from '../shell/program-path.ts';
import type { SendToAll } from './channels.ts';
import { DriveWatcher } from './drive-watcher.ts';
import { pathExistsSync } from './host-files.ts';

/** Windows needs a while to mount a device and give it a letter. */
const EVENT_DELAY_ATTACH = 8000;
const EVENT_DELAY_DETACH = 2000;

/** Prints 2 for a device that arrives and 3 for one that leaves. */
const windowsScript = `Register-CimIndicationEvent -ClassName Win32_VolumeChangeEvent -SourceIdentifier volumes
  while ($true) { (Wait-Event -SourceIdentifier volumes).SourceEventArgs.NewEvent.EventType; Remove-Event volumes }`;

/** Debounces events: of a burst only the last one is sent. */
export function delayedVolumeEvents(sendToAll: SendToAll): (eventType: string) => void {
  let pending: NodeJS.Timeout | undefined;
  return (eventType) => {
    const attached = eventType === '2';
    if (!attached && eventType !== '3') return;
    clearTimeout(pending);
    const delay = attached ? EVENT_DELAY_ATTACH : EVENT_DELAY_DETACH;
    pending = setTimeout(() => sendToAll(attached ? 'volume-attach' : 'volume-eject'), delay);
  };
}

function watchWindowsVolumes(sendToAll: SendToAll): ChildProcess {
  const listener = spawn(programPath('powershell'), ['-NoProfile', '-Command', windowsScript]);
  listener.on('error', ({ message }) => console.error(`failed to load usb module: ${message}`));
  const tell = delayedVolumeEvents(sendToAll);
  createInterface({ input: listener.stdout }).on('line', (line) => tell(line.trim()));
  return listener;
}

/** Waits for the folder of mounted drives, which many systems create with the first drive, then watches it. */
export function watchFolder(watcher: DriveWatcher, sendToAll: SendToAll): () => void {
  const end = new AbortController();
  const start = async (): Promise<void> => {
    const isThere = pathExistsSync(watcher.drivesPath);
    while (!pathExistsSync(watcher.drivesPath))
      await sleep(watcher.scanIntervalMs, undefined, { ref: false, signal: end.signal });
    const drives = await watcher.start();
    if (!isThere && drives.length) sendToAll('volume-attach');
  };
  watcher.driveEvents$.on('event', ({ type }) => sendToAll(type === 'mount' ? 'volume-attach' : 'volume-eject'));
  start().catch(() => {}); // aborted, or logged there
  return () => {
    end.abort();
    watcher.stop();
  };
}

/** Tells every window when a drive comes or goes; the result ends that. */
export function watchDrives(sendToAll: SendToAll): () => void {
  if (process.platform !== 'win32') return watchFolder(new DriveWatcher(), sendToAll);
  const listener = watchWindowsVolumes(sendToAll);
  return () => void listener.kill();
}
