import { Component, computed, inject, input } from '@angular/core';
import { MatTooltip } from '@angular/material/tooltip';
import { CommandId, consume, PopupMenuService, WorkspaceCommands } from '../../core/index.ts';
import type { StreamGraphNode } from './stream-graph-layout.ts';
import { StreamTypeComponent } from './stream-type.component.ts';
import { streamCardClass } from './stream-types.ts';
import { StreamsViewState } from './streams-view-state.ts';

/** One stream of the graph, and the way to it. */
@Component({
  selector: 'stream-card',
  imports: [MatTooltip, StreamTypeComponent],
  host: {
    role: 'group',
    '[class]': 'look()',
    '[id]': "'id-orvik-streams-container-node-' + node().stream",
    '[attr.data-stream]': 'node().stream',
    '[attr.aria-label]': 'name()',
    '(contextmenu)': 'showMenu($event)',
  },
  template: `
    <span
      class="name cut sensitive-data"
      [id]="'id-orvik-streams-comparable-node-name-' + node().stream"
      [matTooltip]="name()"
      [matTooltipShowDelay]="500"
      >{{ name() }}</span
    >
    @if (node().isCurrent) {
      <span class="here" id="id-orvik-streams-comparable-current-stream">You are here</span>
    } @else {
      <button
        class="button small"
        [id]="'id-orvik-streams-clickable-switch-' + node().stream"
        [attr.aria-disabled]="canSwitch() ? null : true"
        [matTooltip]="switchTooltip()"
        (click)="switchTo()"
      >
        Switch
      </button>
    }
    <stream-type [id]="'id-orvik-streams-comparable-node-type-' + node().stream" [type]="node().spec.getType()" />
    @if (state.showDescriptions() && node().spec.getDesc(); as description) {
      <p
        class="description sensitive-data"
        [id]="'id-orvik-streams-comparable-node-description-' + node().stream"
        [matTooltip]="description"
        [matTooltipShowDelay]="500"
      >
        {{ description }}
      </p>
    }
  `,
  styleUrl: './stream-card.component.css',
})
export class StreamCardComponent {
  private readonly commands = inject(WorkspaceCommands);
  private readonly popupMenuService = inject(PopupMenuService);
  protected readonly state = inject(StreamsViewState);

  readonly node = input.required<StreamGraphNode>();
  protected readonly name = computed(() => this.node().spec.getName() || this.node().stream);
  protected readonly look = computed(() =>
    this.node().isCurrent ? streamCardClass(this.node().spec.getType()) : 'ovk-stream-card-idle',
  );
  protected readonly canSwitch = computed(() => !this.state.openFileCount());
  protected readonly switchTooltip = computed(() =>
    this.canSwitch()
      ? `Switch this workspace to ${this.node().stream}`
      : `Can't switch: you have ${this.state.openFileCount()} open file(s) in this workspace.\nSubmit, shelve or revert them first — Ravelint needs a clean workspace to switch.`,
  );

  protected switchTo(): void {
    if (this.canSwitch()) void this.commands.run(CommandId.StreamSwitch, { stream: this.node().stream });
  }

  protected showMenu(event: MouseEvent): void {
    consume(event);
    const refresh = (): void => this.state.refreshStreamStatus(this.node().stream);
    this.popupMenuService.open([{ label: 'Refresh stream status', click: refresh }], event);
  }
}
