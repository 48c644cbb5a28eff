import { Injectable } from '@angular/core';
import { MultiSelection } from '../widgets/index.ts';

/** Which submitted changelists are selected in each workspace, by number. */
@Injectable({ providedIn: 'root' })
export class RavelintChangesStateService {
  private readonly selections = new Map<string, MultiSelection>();

  getSelectionState(workdir: string): MultiSelection {
    const selection = this.selections.get(workdir) ?? new MultiSelection();
    this.selections.set(workdir, selection);
    return selection;
  }
}
