import type { ChatPanelStateService } from './chat-panel-state.service.ts';

export type Edge = 'width' | 'height' | 'corner';

const cursors: Record<Edge, string> = { width: 'ew-resize', height: 'ns-resize', corner: 'nesw-resize' };

/** Pulls an edge of the panel until the button is released, or the returned function is called. */
export function pullEdge(event: MouseEvent, edge: Edge, panel: ChatPanelStateService): () => void {
  event.preventDefault();
  const { clientX, clientY } = event;
  const [width, height] = [panel.getWidth(), panel.getHeight()];
  const pulling = new AbortController();
  const end = (): void => {
    pulling.abort();
    document.documentElement.style.cursor = '';
  };
  const pull = (move: MouseEvent): void => {
    if (edge !== 'height') panel.setWidth(width + move.clientX - clientX);
    if (edge !== 'width') panel.setHeight(height + clientY - move.clientY);
  };
  document.documentElement.style.cursor = cursors[edge];
  window.addEventListener('mousemove', pull, { signal: pulling.signal });
  window.addEventListener('mouseup', end, { signal: pulling.signal });
  return end;
}
