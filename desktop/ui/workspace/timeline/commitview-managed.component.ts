import { ScrollingModule } from '@angular/cdk/scrolling';
import { NgComponentOutlet } from '@angular/common';
import { type AfterViewInit, Component, computed, DestroyRef, ElementRef, inject } from '@angular/core';
import { MatTooltip } from '@angular/material/tooltip';
import { NgIcon, provideIcons } from '@ng-icons/core';
import { phosphorCircleNotch } from '@ng-icons/phosphor-icons/regular';
import { tablerAlertTriangle, tablerCircleCheck } from '@ng-icons/tabler-icons';
import { consume, hasPlatformModifier, isTypingInField, shortcutKey } from '../../core/index.ts';
import {
  ActiveFilePanelStateService,
  FilePanel,
  SelectionScopes,
  TIMELINE_SECTIONS,
  TimelineWorkspace,
} from '../../widgets/index.ts';
import { LocalVersionsComponent } from './local-versions.component.ts';
import { TimelineState } from './timeline-state.ts';

/** The timeline of a workspace: its sections in one column, and what they have in common. */
@Component({
  selector: 'commitview-managed',
  imports: [LocalVersionsComponent, MatTooltip, NgComponentOutlet, NgIcon, ScrollingModule],
  providers: [SelectionScopes, TimelineState, TimelineWorkspace],
  viewProviders: [provideIcons({ phosphorCircleNotch, tablerAlertTriangle, tablerCircleCheck })],
  host: {
    id: 'id-orvik-timeline-comparable-component',
    tabindex: '-1',
    '[style.outline]': '"none"',
    '(keydown)': 'onKeyDown($event)',
  },
  templateUrl: './commitview-managed.component.html',
  styleUrl: './commitview-managed.component.css',
})
export class CommitViewManagedComponent implements AfterViewInit {
  private readonly activeFilePanelStateService = inject(ActiveFilePanelStateService);
  private readonly scopes = inject(SelectionScopes);
  private readonly state = inject(TimelineState);
  private readonly workspace = inject(TimelineWorkspace);
  protected readonly sections = inject(TIMELINE_SECTIONS, { optional: true }) ?? [];

  /** Those of the local versions come first, as every workspace has them. */
  protected readonly notes = computed(() =>
    this.workspace
      .topics()
      .toReversed()
      .flatMap(({ loading }) => loading ?? []),
  );
  protected readonly problem = computed(
    () =>
      this.workspace
        .topics()
        .map((topic) => topic.problem?.())
        .find(Boolean) ?? '',
  );
  protected readonly isLoading = computed(() => this.notes().some(({ on }) => on()));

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

  /** By now every section has joined. */
  ngAfterViewInit(): void {
    this.state.enter();
  }

  /** Selects every file of the list that was used last. */
  protected onKeyDown(event: KeyboardEvent): void {
    const scope = this.scopes.getActiveSelectionScope();
    if (shortcutKey(event) !== 'KeyA' || !hasPlatformModifier(event) || !scope || isTypingInField(event)) return;
    consume(event);
    for (const topic of this.workspace.topics()) topic.selectAll?.(scope);
  }
}
