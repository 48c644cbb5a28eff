import { inject, Injectable } from '@angular/core';
import { BackwardsForwardsService } from '../navigation/backwards-forwards.service.ts';
import type { StateContributor, StateFields } from './state-inspector.ts';

/** How far back and forward the window can go. */
@Injectable({ providedIn: 'root' })
export class HistoryStateContributor implements StateContributor {
  private readonly backwardsForwardsService = inject(BackwardsForwardsService);

  readonly stateKey = 'app.history';
  readonly stateDescription =
    'The back and forward history. Directory changes, screen changes and workspace-view switches share it; navigation.back undoes whichever came last.';
  readonly stateFields: StateFields<HistoryStateContributor> = {
    canGoBack: { type: 'boolean', doc: 'Whether navigation.back has something to undo.' },
    canGoForward: { type: 'boolean', doc: 'Whether navigation.forward has something to redo.' },
    depth: { type: 'number', doc: 'Number of entries, at most 10.' },
    position: { type: 'number', doc: 'Index of the entry applied last, -1 when all are undone.' },
  };

  getStateSnapshot() {
    const history = this.backwardsForwardsService;
    return {
      canGoBack: history.canGoBackward(),
      canGoForward: history.canGoForward(),
      depth: history.depth(),
      position: history.position(),
    };
  }
}
