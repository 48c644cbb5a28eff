import { Injectable } from '@angular/core';
import { joinPath } from '../files/paths.ts';
import { makeDir } from '../files/file-system.ts';
import { getAppData } from './app-folders.ts';

/** The folder of everything that belongs to this person and not to the installation. */
@Injectable({ providedIn: 'root' })
export class ProfilePathService {
  getProfilePath(): string {
    return joinPath(getAppData(), 'Profiles', 'Default');
  }

  init(): Promise<void> {
    return makeDir(this.getProfilePath(), 0o700);
  }
}
