import { ScrollingModule } from '@angular/cdk/scrolling';
import { Component, computed, inject } from '@angular/core';
import { DomSanitizer } from '@angular/platform-browser';
import { NgIcon, provideIcons } from '@ng-icons/core';
import { tablerChevronRight } from '@ng-icons/tabler-icons';
import type { VersionSummary } from '../../backend/index.ts';
import { FollowSizeDirective } from '../../core/index.ts';
import { VERSION_ROW_HEIGHT } from './version-graph.ts';
import { VersionHistoryState } from './version-history-state.ts';
import { VersionExchanges } from './version-exchanges.ts';
import { VersionRowComponent } from './version-row.component.ts';

/** The versions of the workspace, with their graph laid over them. */
@Component({
  selector: 'timeline-version-history',
  imports: [FollowSizeDirective, NgIcon, ScrollingModule, VersionRowComponent],
  viewProviders: [provideIcons({ tablerChevronRight })],
  templateUrl: './version-history.component.html',
  styleUrls: ['../../widgets/timeline/timeline-cards.css', './version-history.component.css'],
})
export class VersionHistoryComponent {
  private readonly sanitizer = inject(DomSanitizer);
  protected readonly history = inject(VersionHistoryState);
  protected readonly exchanges = inject(VersionExchanges);
  protected readonly rowHeight = VERSION_ROW_HEIGHT;
  protected readonly trackByHash = (_index: number, { hash }: VersionSummary): string => hash;

  private readonly markup = computed(() => this.history.graph()?.markup ?? '');
  /** It has been cleaned where it was read. */
  protected readonly picture = computed(() => this.sanitizer.bypassSecurityTrustHtml(this.markup()));
}
