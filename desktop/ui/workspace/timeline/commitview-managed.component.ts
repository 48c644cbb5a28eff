import { ScrollingModule } from '@angular/cdk/scrolling';
import { Component, DestroyRef, ElementRef, inject, signal } from '@angular/core';
import { MatTooltip } from '@angular/material/tooltip';
import { NgIcon, provideIcons } from '@ng-icons/core';
import { phosphorCircleNotch } from '@ng-icons/phosphor-icons/regular';
import { tablerChevronRight, tablerCircleCheck, tablerInfoCircle } from '@ng-icons/tabler-icons';
import { consume, IconButtonComponent, isTypingInField } from '../../core/index.ts';
import { ActiveFilePanelStateService, FilePanel } from '../active-file-panel-state.service.ts';
import { hasPlatformModifier } from '../file-browser/item-selection.ts';
import { NextVersionComponent } from './next-version.component.ts';
import { NextVersionState } from './next-version-state.ts';
import { SelectionScopes } from './selection-scope.ts';
import { TimelineCommands } from './timeline-commands.ts';
import { TimelineState } from './timeline-state.ts';
import { TimelineWorkspace } from './timeline-workspace.ts';
import { VersionHistoryComponent } from './version-history.component.ts';
import { VersionHistoryState } from './version-history-state.ts';
import { VersionRename } from './version-rename.ts';

/** The timeline of a workspace: what has changed since the last version, and every version before. */
@Component({
  selector: 'commitview-managed',
  imports: [IconButtonComponent, MatTooltip, NextVersionComponent, NgIcon, ScrollingModule, VersionHistoryComponent],
  providers: [
    NextVersionState,
    SelectionScopes,
    TimelineCommands,
    TimelineState,
    TimelineWorkspace,
    VersionHistoryState,
    VersionRename,
  ],
  viewProviders: [provideIcons({ phosphorCircleNotch, tablerChevronRight, tablerCircleCheck, tablerInfoCircle })],
  host: {
    id: 'id-orvik-timeline-comparable-component',
    tabindex: '-1',
    '[style.outline]': '"none"',
    '(keydown)': 'onKeyDown($event)',
  },
  templateUrl: './commitview-managed.component.html',
  styleUrl: './commitview-managed.component.css',
})
export class CommitViewManagedComponent {
  private readonly activeFilePanelStateService = inject(ActiveFilePanelStateService);
  private readonly scopes = inject(SelectionScopes);
  private readonly nextVersion = inject(NextVersionState);
  protected readonly state = inject(TimelineState);
  protected readonly history = inject(VersionHistoryState);

  protected readonly localVersionsSectionExpanded = signal(true);
  protected readonly localVersionsInfoTooltip =
    'Local versions are backups of your workspace files. They let you restore prior work without involving the Ravelint server. To check out a local version to a Ravelint server, reconcile it first.';

  constructor() {
    const element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    // Before anything in the column reacts, and also where that keeps the press to itself.
    const activate = (): void => {
      // What is being written keeps the keyboard.
      if (!element.contains(document.activeElement)) element.focus({ preventScroll: true });
      this.activeFilePanelStateService.activate(FilePanel.CommitviewManaged);
    };
    element.addEventListener('mousedown', activate, true);
    inject(DestroyRef).onDestroy(() => element.removeEventListener('mousedown', activate, true));
  }

  protected toggleLocalVersionsSection(): void {
    this.localVersionsSectionExpanded.update((open) => !open);
  }

  /** Selects every file of the list that was used last. */
  protected onKeyDown(event: KeyboardEvent): void {
    const scope = this.scopes.getActiveSelectionScope();
    if (event.code !== 'KeyA' || !hasPlatformModifier(event) || !scope || isTypingInField(event)) return;
    consume(event);
    if (scope.type === 'nextVersion') this.nextVersion.selectAllNextVersionFiles();
  }
}
