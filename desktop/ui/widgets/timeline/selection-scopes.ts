import { inject, Injectable } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { ActiveFilePanelStateService, FilePanel } from '../active-file-panel-state.service.ts';
import { MultiSelection } from '../multi-selection.ts';

/** A list of files in the column: that of the next version, or that of a pending changelist. */
export type SelectionScope = { type: 'nextVersion' } | { type: 'pendingCl'; change: string };

const keyOf = (scope: SelectionScope): string => (scope.type === 'pendingCl' ? `@${scope.change}` : '');

/** The files that are selected in the column. One list at a time holds a selection, or none while people work elsewhere. */
@Injectable()
export class SelectionScopes {
  private readonly activeFilePanelStateService = inject(ActiveFilePanelStateService);
  private readonly selections = new Map<string, MultiSelection>();
  private lastActive: SelectionScope | null = null;

  constructor() {
    this.activeFilePanelStateService.onPanelActivated$.pipe(takeUntilDestroyed()).subscribe((panel) => {
      if (panel === FilePanel.CommitviewManaged) return;
      for (const selection of this.selections.values()) selection.clear();
      this.lastActive = null;
    });
  }

  selectionOf(scope: SelectionScope): MultiSelection {
    const key = keyOf(scope);
    const selection = this.selections.get(key) ?? new MultiSelection();
    this.selections.set(key, selection);
    return selection;
  }

  /** The list that was used last; the keys act on it. */
  getActiveSelectionScope(): SelectionScope | null {
    return this.lastActive;
  }

  setActiveSelectionScope(scope: SelectionScope): void {
    for (const [key, selection] of this.selections) if (key !== keyOf(scope)) selection.clear();
    this.lastActive = scope;
    this.activeFilePanelStateService.activate(FilePanel.CommitviewManaged);
  }
}
