import { Injectable } from '@angular/core';
import { Subject } from 'rxjs';
import { type News, WorkdirValue } from '../../core/index.ts';

/** A switch that each workspace has for itself, kept across windows and starts. */
class WorkspaceSwitch {
  private readonly key: string;
  private readonly changed = new Subject<WorkdirValue<boolean>>();
  readonly onChange$: News<boolean> = this.changed;

  constructor(key: string) {
    this.key = key;
  }

  get(workdir: string): boolean {
    return localStorage.getItem(`${this.key}.${workdir}`) === '1';
  }

  set(workdir: string, on: boolean): void {
    localStorage.setItem(`${this.key}.${workdir}`, on ? '1' : '0');
    this.changed.next(new WorkdirValue(workdir, on));
  }
}

/** How people like to see the streams of each workspace. */
@Injectable({ providedIn: 'root' })
export class StreamsStateService {
  private readonly filterToNeighbors = new WorkspaceSwitch('streams.filterToNeighbors');
  private readonly showDescriptions = new WorkspaceSwitch('streams.showDescriptions');
  readonly onFilterToNeighborsChange$ = this.filterToNeighbors.onChange$;
  readonly onShowDescriptionsChange$ = this.showDescriptions.onChange$;

  /** Whether only the current stream, its parent and its children show. */
  getFilterToNeighbors(workdir: string): boolean {
    return this.filterToNeighbors.get(workdir);
  }
  setFilterToNeighbors(workdir: string, on: boolean): void {
    this.filterToNeighbors.set(workdir, on);
  }

  getShowDescriptions(workdir: string): boolean {
    return this.showDescriptions.get(workdir);
  }
  setShowDescriptions(workdir: string, on: boolean): void {
    this.showDescriptions.set(workdir, on);
  }
}
