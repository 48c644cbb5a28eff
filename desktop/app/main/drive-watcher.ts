import { EventEmitter } from 'node:events';
import { watch, type FSWatcher } from 'node:fs';
import { readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { difference, getErrorMessage, pathExistsSync } from './host-files.ts';

export interface DriveEvent {
  type: 'mount' | 'eject';
  name: string;
}

function defaultDrivesPath(platform: string, user: string | undefined): string {
  if (platform === 'darwin') return '/Volumes';
  if (platform !== 'linux')
    throw new Error(`drive watcher platform '${platform}' is not supported by the default path logic.`);
  if (user) return `/media/${user}`;
  console.warn(
    "DriveWatcher: USER environment variable not set. Falling back to '/media' for drive path on Linux. " +
      'This may not be specific to the current user.',
  );
  return '/media';
}

const isHidden = (name: string): boolean => name.startsWith('.');

/**
 * Tells when a drive is mounted or unmounted. Events of `fs.watch` are passed on at once, though they are unreliable; a
 * rescan every few seconds corrects them.
 */
export class DriveWatcher {
  readonly drivesPath: string;
  /** Emits "event" with a DriveEvent. */
  readonly driveEvents$ = new EventEmitter<{ event: [DriveEvent] }>();
  scanIntervalMs = 10_000;
  #drives: string[] = [];
  #isReadingDrives = false;
  /** The folder changed while it was read: the result may be stale. */
  #newFsEventsDuringRead = false;
  #watcher: FSWatcher | undefined;
  #rescan: NodeJS.Timeout | undefined;
  #running = false;

  constructor(drivesPath: string = defaultDrivesPath(process.platform, process.env['USER'])) {
    this.drivesPath = drivesPath;
  }

  /** Starts watching and gives the names of the drives that are there. */
  async start(scanInterval = 0): Promise<string[]> {
    if (this.#running) {
      console.warn('drive watcher is already running.');
      return [...this.#drives];
    }
    if (scanInterval > 0) this.scanIntervalMs = scanInterval;
    if (!pathExistsSync(this.drivesPath))
      throw refused(`drive watcher cannot start. path "${this.drivesPath}" does not exist.`);
    try {
      this.#watch();
    } catch (error) {
      const message = getErrorMessage(error);
      throw refused(`drive watcher failed to setup watcher for "${this.drivesPath}": ${message}`);
    }
    this.#running = true;
    console.log(`drive watcher started for path "${this.drivesPath}" with scan interval ${this.scanIntervalMs}ms.`);
    // Read again until nothing has changed meanwhile: later events are compared with this list.
    do this.#drives = await this.#read();
    while (this.#newFsEventsDuringRead && this.#running);
    this.#scheduleRescan();
    return [...this.#drives];
  }

  stop(): void {
    if (this.#watcher) console.log('drive watcher stopped.');
    this.#running = false;
    this.#watcher?.close();
    this.#watcher = undefined;
    clearTimeout(this.#rescan);
  }

  #watch(): void {
    this.#watcher = watch(this.drivesPath, (_, name) => this.#changed(name ?? ''));
    this.#watcher.on('error', (error) => {
      // The next rescan sets up a new one.
      console.error(`drive watcher error for "${this.drivesPath}":`, error.message);
      this.#watcher?.close();
      this.#watcher = undefined;
    });
  }

  #changed(name: string): void {
    if (this.#isReadingDrives) this.#newFsEventsDuringRead = true;
    else if (!name) void this.#scan();
    else if (isHidden(name)) return;
    else if (this.#drives.includes(name)) {
      this.#drives = this.#drives.filter((drive) => drive !== name);
      this.#emit('eject', name);
    } else if (pathExistsSync(join(this.drivesPath, name))) {
      // If it doesn't exist, the watched folder itself was moved: `fs.watch` then reports that folder's name.
      this.#drives.push(name);
      this.#emit('mount', name);
    }
  }

  async #scan(): Promise<void> {
    if (this.#isReadingDrives) {
      this.#newFsEventsDuringRead = true;
      return;
    }
    const before = this.#drives;
    const found = await this.#read();
    if (!this.#running) return;
    if (!this.#newFsEventsDuringRead) {
      this.#drives = found;
      for (const name of difference(before, found)) this.#emit('eject', name);
      for (const name of difference(found, before)) this.#emit('mount', name);
    }
    this.#scheduleRescan();
  }

  async #read(): Promise<string[]> {
    this.#isReadingDrives = true;
    this.#newFsEventsDuringRead = false;
    try {
      return (await readdir(this.drivesPath)).filter((name) => !isHidden(name));
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code === 'ENOENT')
        console.warn(`drive watcher monitored path "${this.drivesPath}" disappeared or is inaccessible during read.`);
      else console.error(`drive watcher failed to read directory "${this.drivesPath}": ${getErrorMessage(error)}`);
      return [];
    } finally {
      this.#isReadingDrives = false;
    }
  }

  #scheduleRescan(): void {
    clearTimeout(this.#rescan);
    this.#rescan = setTimeout(() => {
      if (!this.#watcher && pathExistsSync(this.drivesPath)) this.#watchAgain();
      void this.#scan();
    }, this.scanIntervalMs).unref();
  }

  #watchAgain(): void {
    try {
      this.#watch();
    } catch (error) {
      console.error(`drive watcher failed to setup watcher for "${this.drivesPath}": ${getErrorMessage(error)}`);
    }
  }

  #emit(type: DriveEvent['type'], name: string): void {
    this.driveEvents$.emit('event', { type, name });
  }
}

function refused(message: string): Error {
  console.error(message);
  return new Error(message);
}
