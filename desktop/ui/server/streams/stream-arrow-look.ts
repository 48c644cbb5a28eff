import { streamShortName } from '../../server-data/index.ts';
import type { FlowArrow } from './stream-flow-arrows.ts';
import { flowLabel, isMergeFlow, refusalMessage } from './stream-flow-rules.ts';

/** How a flow is drawn: what waits in colour, what rests faintly, a closed way even more so. */
export type ArrowLook = 'merge' | 'copy' | 'idle' | 'forbidden';

export function arrowLook({ flow }: FlowArrow): ArrowLook {
  if (!flow.allowed) return 'forbidden';
  if (!flow.available) return 'idle';
  return isMergeFlow(flow) ? 'merge' : 'copy';
}

const heads: Record<ArrowLook, string> = { merge: 'down', copy: 'up', idle: 'idle', forbidden: 'forbidden' };
export const arrowHead = (arrow: FlowArrow): string => `url(#ovk-stream-arrow-${heads[arrowLook(arrow)]})`;

/** Where the changes come from, and where they would go. */
export const endsOf = ({ parent, child, flow }: FlowArrow): { source: string; target: string } =>
  flow.fromParent ? { source: parent, target: child } : { source: child, target: parent };

/** Whether changes wait for the current stream. */
export const isActionableArrow = (arrow: FlowArrow, current: string): boolean =>
  arrow.flow.allowed && arrow.flow.available && endsOf(arrow).target === current;

export function arrowName(arrow: FlowArrow): string {
  const { source, target } = endsOf(arrow);
  return `${flowLabel(arrow.flow)}: ${streamShortName(source)} → ${streamShortName(target)}`;
}

/** `opposite` is the other arrow of the same link: while a merge waits there, a copy here will be refused. */
export function arrowTooltip(arrow: FlowArrow, opposite: FlowArrow | undefined): string {
  const lines = [arrowName(arrow), 'Changes are waiting. Click to list them.'];
  const { source, target } = endsOf(arrow);
  if (!isMergeFlow(arrow.flow) && opposite?.flow.available)
    lines.push(refusalMessage('neighbourOwesAMerge', source, target));
  return lines.join('\n');
}

export function closedHint(arrow: FlowArrow): string {
  const { source, target } = endsOf(arrow);
  return refusalMessage('forbidden', source, target);
}
