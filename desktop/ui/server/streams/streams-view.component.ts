import { afterNextRender, Component, computed, effect, inject, Injector, viewChild } from '@angular/core';
import { MatTooltip } from '@angular/material/tooltip';
import { NgIcon, provideIcons } from '@ng-icons/core';
import { phosphorCircleNotch } from '@ng-icons/phosphor-icons/regular';
import { tablerAlertTriangle } from '@ng-icons/tabler-icons';
import { consume, PopupMenuService } from '../../core/index.ts';
import { SheetWindowComponent } from './sheet-window.component.ts';
import { StreamGraphComponent } from './stream-graph.component.ts';
import { STREAM_NODE_WIDTH } from './stream-graph-layout.ts';
import { StreamsViewState } from './streams-view-state.ts';

/** The streams of the workspace's depot, and what waits between them. */
@Component({
  selector: 'streams-view',
  imports: [MatTooltip, NgIcon, SheetWindowComponent, StreamGraphComponent],
  providers: [StreamsViewState],
  viewProviders: [provideIcons({ phosphorCircleNotch, tablerAlertTriangle })],
  host: { id: 'id-orvik-streams-container' },
  templateUrl: './streams-view.component.html',
  styleUrls: ['../view-bar.css', './streams-view.component.css'],
})
export class StreamsViewComponent {
  private readonly popupMenuService = inject(PopupMenuService);
  private readonly injector = inject(Injector);
  protected readonly state = inject(StreamsViewState);
  private readonly sheet = viewChild(SheetWindowComponent);
  private readonly currentNode = computed(() => this.state.layout()?.nodes.find((node) => node.isCurrent));

  constructor() {
    effect(() => {
      if (this.state.viewpoint()) afterNextRender(() => this.centerOnCurrent(), { injector: this.injector });
    });
  }

  protected showBackgroundMenu(event: MouseEvent): void {
    consume(event);
    this.popupMenuService.open([{ label: 'Refresh Streams', click: () => this.state.refresh() }], event);
  }

  private centerOnCurrent(): void {
    const node = this.currentNode();
    if (node) this.sheet()?.centre({ x: node.x + STREAM_NODE_WIDTH / 2, y: node.y + this.state.nodeHeight() / 2 });
  }
}
