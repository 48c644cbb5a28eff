import { Component, computed, inject, input } from '@angular/core';
import { MatTooltip } from '@angular/material/tooltip';
import { NgIcon, provideIcons } from '@ng-icons/core';
import { tablerChevronDown, tablerChevronRight, tablerDotsVertical } from '@ng-icons/tabler-icons';
import { consume, IconButtonComponent, PopupMenuService, WorkspaceCommands } from '../../core/index.ts';
import { type FileRow, FileRowsComponent, ListSelection } from '../../widgets/index.ts';
import { getColorFor } from './experiment-cards.ts';
import { type ExperimentTreeNode, MAIN_EXPERIMENT_ID } from './experiment-tree.ts';
import { buildExperimentFileMenu, buildExperimentMenu, makeActive } from './experiment-view-menus.ts';
import { ExperimentViewState } from './experiment-view-state.ts';
import { MAIN_LABEL } from './switch-targets.ts';

/** An experiment of the tree: what it is about, what it changes, and what can be done with it. */
@Component({
  selector: 'experiment-node',
  imports: [FileRowsComponent, IconButtonComponent, MatTooltip, NgIcon],
  viewProviders: [provideIcons({ tablerChevronDown, tablerChevronRight, tablerDotsVertical })],
  templateUrl: './experiment-node.component.html',
  styleUrl: './experiment-node.component.css',
})
export class ExperimentNodeComponent {
  protected readonly state = inject(ExperimentViewState);
  private readonly commands = inject(WorkspaceCommands);
  private readonly popupMenuService = inject(PopupMenuService);

  readonly node = input.required<ExperimentTreeNode>();
  protected readonly experiment = computed(() => this.node().experiment);
  protected readonly id = computed(() => this.experiment().getId());
  protected readonly label = computed(() => (this.node().isMain ? MAIN_LABEL : this.experiment().getLabel()));
  protected readonly color = computed(() => getColorFor(this.node().isMain ? null : this.experiment()));
  protected readonly isActive = computed(() => this.id() === this.state.activeId());
  protected readonly parentLabel = computed(() => {
    const parent = this.experiment().getParent();
    return (parent?.getId() !== MAIN_EXPERIMENT_ID && parent?.getLabel()) || MAIN_LABEL;
  });
  protected readonly rows = computed(() => this.state.diffs().rowsOf(this.id()) ?? []);
  protected readonly selection = new ListSelection(() => this.rows().map(({ path }) => path));

  protected showContextMenu(event: MouseEvent): void {
    consume(event);
    this.popupMenuService.open(buildExperimentMenu(this.node(), this.isActive(), this.commands), event);
  }

  protected showFileMenu(rows: readonly FileRow[]): void {
    const paths = rows.map(({ path }) => path);
    this.popupMenuService.open(buildExperimentFileMenu(this.experiment().getName(), paths, this.commands));
  }

  protected onCardDoubleClick(): void {
    if (!this.isActive()) makeActive(this.node(), this.commands);
  }
}
