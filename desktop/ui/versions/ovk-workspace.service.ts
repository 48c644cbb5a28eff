import { Injectable } from '@angular/core';
import { cmdDescribeRepo, cmdStatus, StatusFilter } from '../backend/index.ts';
import type { ProtoCmdStatus, ProtoRepository } from '../schema/index.ts';

/** What the program knows of the local stores of its workspaces. */
@Injectable({ providedIn: 'root' })
export class OvkWorkspaceService {
  getRepoMetaData(workdir: string): Promise<ProtoRepository> {
    return cmdDescribeRepo(workdir);
  }

  /** Compares the working copy with the store. */
  async status(workdir: string): Promise<void> {
    await cmdStatus(workdir, { filter: StatusFilter.Default | StatusFilter.Directories });
  }

  /** Lists one folder, or everything when the path is empty, without touching what is known of the workspace. */
  oneOffStatus(workdir: string, fullWorkspace: boolean, relpath: string): Promise<ProtoCmdStatus> {
    const one = relpath ? StatusFilter.DirectoryOnly : StatusFilter.Default;
    return cmdStatus(workdir, { filter: StatusFilter.Directories | one, relpath, fullWorkspace });
  }
}
