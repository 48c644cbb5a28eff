import { Injectable, inject } from '@angular/core';
import { BehaviorSubject, type Observable } from 'rxjs';
import { deleteFileForced, loadJsonFile, saveJsonFile } from '../files/file-system.ts';
import { isInFolder, joinPath, tidyPath } from '../files/paths.ts';
import { ProfilePathService } from '../prefs/profile-path.service.ts';
import { GOOGLE_DRIVE_NAME, findDropbox, findGoogleDrive, type CloudFolder } from './cloud-folders.ts';
import { listVolumes, type Volume } from './drives.ts';

/** Time for a drive that was just plugged in to be mounted. */
const mountDelay = 1000;

/** Mounted drives, and the folders of cloud storage on this machine. */
@Injectable({ providedIn: 'root' })
export class VolumesService {
  private readonly volumes = new BehaviorSubject<Volume[]>([]);
  private readonly cloudVolumes = new BehaviorSubject<CloudFolder[]>([]);
  private readonly cloudVolumesHidden = new BehaviorSubject(false);
  readonly volumes$: Observable<Volume[]> = this.volumes;
  readonly cloudVolumes$: Observable<CloudFolder[]> = this.cloudVolumes;
  readonly cloudVolumesHidden$: Observable<boolean> = this.cloudVolumesHidden;

  private readonly hiddenFile = joinPath(inject(ProfilePathService).getProfilePath(), 'cloud-volumes.json');
  private found: CloudFolder[] = [];
  private started?: Promise<void>;

  init(): Promise<void> {
    return (this.started ??= this.start());
  }

  private start(): Promise<void> {
    void this.refreshVolumes();
    return this.findCloudFolders();
  }

  /** "attach" when a drive appears; any other name when one has gone. */
  sendVolumeChangeEvent(eventName: string): void {
    if (eventName === 'attach') setTimeout(() => void this.refreshVolumes(), mountDelay);
    else void this.refreshVolumes();
  }

  async refreshVolumes(): Promise<void> {
    this.volumes.next(await listVolumes());
  }

  getDrives(): Volume[] {
    return [...this.volumes.value];
  }

  async hideCloudVolume(path: string): Promise<void> {
    const hidden = await this.hiddenPaths();
    await saveJsonFile(this.hiddenFile, [...hidden, tidyPath(path)]);
    const shown = this.cloudVolumes.value;
    this.cloudVolumesHidden.next(shown.some((folder) => folder.path === path) || this.cloudVolumesHidden.value);
    this.cloudVolumes.next(shown.filter((folder) => folder.path !== path));
  }

  async unhideCloudVolumes(): Promise<void> {
    await deleteFileForced(this.hiddenFile);
    await this.findCloudFolders();
  }

  isInDropbox(path: string): { name: string; root: string } | undefined {
    const account = this.found.find((folder) => folder.name !== GOOGLE_DRIVE_NAME && isInFolder(path, folder.path));
    return account && { name: account.name, root: account.path };
  }

  isInGoogleDrive(path: string): string | undefined {
    const root = this.getGoogleDriveRoot();
    return root && isInFolder(path, root) ? root : undefined;
  }

  getGoogleDriveRoot(): string {
    return this.found.find((folder) => folder.name === GOOGLE_DRIVE_NAME)?.path ?? '';
  }

  getDropboxAccounts(): Map<string, string> {
    return new Map(
      this.found.filter((folder) => folder.name !== GOOGLE_DRIVE_NAME).map(({ name, path }) => [name, path]),
    );
  }

  private async findCloudFolders(): Promise<void> {
    // Whoever has no such client has no such file.
    const searches = [findDropbox(), findGoogleDrive()].map((search) => search.catch(() => []));
    this.found = (await Promise.all(searches)).flat();
    const hidden = new Set(await this.hiddenPaths());
    const shown = this.found.filter((folder) => !hidden.has(folder.path));
    this.cloudVolumesHidden.next(shown.length < this.found.length);
    this.cloudVolumes.next(shown);
  }

  private async hiddenPaths(): Promise<string[]> {
    const stored = await loadJsonFile(this.hiddenFile).catch(() => []);
    return Array.isArray(stored) ? stored.filter((path): path is string => typeof path === 'string') : [];
  }
}
