import { Component, computed, type ElementRef, inject, viewChild } from '@angular/core';
import { NgIcon, provideIcons } from '@ng-icons/core';
import { featherX } from '@ng-icons/feather-icons';
import { phosphorCircleNotch } from '@ng-icons/phosphor-icons/regular';
import { tablerSearch } from '@ng-icons/tabler-icons';
import { IconButtonComponent } from '../../core/index.ts';
import { ExperimentNodeComponent } from './experiment-node.component.ts';
import type { ExperimentTreeNode } from './experiment-tree.ts';
import { ExperimentFilterMode } from './experiment-view-tree.ts';
import { ExperimentViewState } from './experiment-view-state.ts';

/** Every experiment of the workspace, below the one that it came from. */
@Component({
  selector: 'experimentview',
  imports: [ExperimentNodeComponent, IconButtonComponent, NgIcon],
  providers: [ExperimentViewState],
  viewProviders: [provideIcons({ featherX, phosphorCircleNotch, tablerSearch })],
  host: { id: 'id-orvik-experiments-root' },
  templateUrl: './experiment-view.component.html',
  styleUrl: './experiment-view.component.css',
})
export class ExperimentViewComponent {
  protected readonly state = inject(ExperimentViewState);
  protected readonly modes = [
    { mode: ExperimentFilterMode.LabelOrDescription, label: 'Label / description' },
    { mode: ExperimentFilterMode.ContainsFile, label: 'Contains file' },
  ];
  protected readonly placeholder = computed(() =>
    this.state.filterMode() === ExperimentFilterMode.ContainsFile
      ? 'Filter by file name…'
      : 'Filter by label or description…',
  );
  protected readonly shownNodes = computed((): ExperimentTreeNode[] => {
    const main = this.state.main();
    return [...(main ? [main] : []), ...this.state.visibleNodes()];
  });
  private readonly filterInput = viewChild<ElementRef<HTMLInputElement>>('filterInput');

  protected onClearFilter(): void {
    this.state.setFilterText('');
    this.filterInput()?.nativeElement.focus();
  }
}
