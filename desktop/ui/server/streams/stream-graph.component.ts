import { Component, computed, inject, input } from '@angular/core';
import { MatTooltip } from '@angular/material/tooltip';
import { NgIcon, provideIcons } from '@ng-icons/core';
import { tablerArrowDown, tablerArrowUp, tablerBan } from '@ng-icons/tabler-icons';
import { CommandId, WorkspaceCommands } from '../../core/index.ts';
import { arrowHead, arrowLook, arrowName, arrowTooltip, closedHint, isActionableArrow } from './stream-arrow-look.ts';
import { StreamCardComponent } from './stream-card.component.ts';
import type { FlowArrow } from './stream-flow-arrows.ts';
import { isMergeFlow } from './stream-flow-rules.ts';
import { STREAM_NODE_WIDTH, type StreamGraphLayout, type StreamGraphLink } from './stream-graph-layout.ts';
import { StreamsViewState } from './streams-view-state.ts';

const isWaiting = ({ flow }: FlowArrow): boolean => flow.allowed && flow.available;

/** The streams as cards, with what flows between them. */
@Component({
  selector: 'stream-graph',
  imports: [MatTooltip, NgIcon, StreamCardComponent],
  viewProviders: [provideIcons({ tablerArrowDown, tablerArrowUp, tablerBan })],
  templateUrl: './stream-graph.component.html',
  styleUrl: './stream-graph.component.css',
})
export class StreamGraphComponent {
  private readonly commands = inject(WorkspaceCommands);
  protected readonly state = inject(StreamsViewState);
  readonly layout = input.required<StreamGraphLayout>();

  protected readonly heads = [
    { name: 'down', size: 8, color: 'var(--merge)' },
    { name: 'up', size: 8, color: 'var(--copy)' },
    { name: 'idle', size: 7, color: 'var(--way-idle)' },
    { name: 'forbidden', size: 7, color: 'var(--way-closed)' },
  ];
  protected readonly cardWidth = STREAM_NODE_WIDTH;
  protected readonly lookOf = arrowLook;
  protected readonly headOf = arrowHead;
  protected readonly nameOf = arrowName;
  protected readonly closedHint = closedHint;
  protected readonly isMerge = isMergeFlow;
  /** What waits lies above the rest. */
  protected readonly arrows = computed(() =>
    this.state.arrows().toSorted((a, b) => Number(isWaiting(a)) - Number(isWaiting(b))),
  );
  protected readonly closed = computed(() => this.state.arrows().filter(({ flow }) => !flow.allowed));
  protected readonly actionable = computed(() => {
    const [arrows, current] = [this.state.arrows(), this.state.currentStream()];
    return arrows
      .filter((arrow) => isActionableArrow(arrow, current))
      .map((arrow) => {
        const opposite = arrows.find((other) => other !== arrow && other.child === arrow.child);
        return { arrow, tooltip: arrowTooltip(arrow, opposite) };
      });
  });

  /** A plain link leaves and arrives in the middle of the cards. */
  protected linkPath({ parent, child }: StreamGraphLink): string {
    const [upper, lower] = parent.y < child.y ? [parent, child] : [child, parent];
    const [fromX, toX] = [upper.x + STREAM_NODE_WIDTH / 2, lower.x + STREAM_NODE_WIDTH / 2];
    const fromY = upper.y + this.state.nodeHeight();
    const midY = (fromY + lower.y) / 2;
    return `M${fromX},${fromY} C${fromX},${midY} ${toX},${midY} ${toX},${lower.y}`;
  }

  protected showChanges({ child, flow }: FlowArrow): void {
    void this.commands.run(CommandId.StreamInterchanges, { stream: child, fromParent: flow.fromParent });
  }
}
