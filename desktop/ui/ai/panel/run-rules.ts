import type { AgentRun } from '../runs/agent-run.ts';
import { isImage } from '../runs/changelist-files.ts';
import { readFixBlocks } from '../flows/fix-blocks.ts';

const verdicts = ['REQUEST CHANGES', 'DISCUSS'];
const contentedWords =
  /\b(?:no (?:issues|changes|fixes|problems)|looks good|lgtm|approved|nothing to (?:fix|change)|ready to (?:submit|merge))\b/;

/** Whether a review has found anything to mend, by its last verdict and its closing words. */
export function reviewSuggestsFixes({ output }: AgentRun): boolean {
  if (!output) return false;
  const approved = output.lastIndexOf('APPROVE');
  if (approved >= 0 && verdicts.every((verdict) => output.lastIndexOf(verdict) < approved)) return false;
  return !contentedWords.test(output.slice(-500).toLowerCase());
}

export const fixRunHasChanges = ({ output }: AgentRun): boolean => readFixBlocks(output).length > 0;

const runHasFiles = ({ localFileMap }: AgentRun): boolean => !!localFileMap?.size;

const runHasTextFiles = ({ localFileMap = new Map() }: AgentRun): boolean =>
  [...localFileMap.keys()].some((path) => !isImage(path));

/** "1,200 in / 57 out tokens", or nothing. */
export function formatUsage({ usage }: AgentRun): string {
  if (!usage?.input && !usage?.output) return '';
  return `${usage.input.toLocaleString()} in / ${usage.output.toLocaleString()} out tokens`;
}

/** What a person can do next with a run. */
export interface RunAction {
  kind: 'generate-fix' | 'apply-changes' | 'apply-description';
  label: string;
  tooltip: string;
  isEnabled: boolean;
}

export function nextAction(run: AgentRun): RunAction | undefined {
  if (run.status !== 'done') return undefined;
  if (run.type === 'code-review' && runHasTextFiles(run)) {
    const isEnabled = reviewSuggestsFixes(run);
    const tooltip = isEnabled ? 'Generate code fixes' : 'Review verdict is APPROVE — no fixes needed';
    return { kind: 'generate-fix', label: 'Generate Fix', tooltip, isEnabled };
  }
  if (run.type === 'code-review-fix' && runHasFiles(run)) {
    const isEnabled = fixRunHasChanges(run);
    const tooltip = isEnabled ? 'Apply file changes' : 'No file changes were produced';
    return { kind: 'apply-changes', label: 'Apply Changes', tooltip, isEnabled };
  }
  if (run.type === 'changelist-description')
    return { kind: 'apply-description', label: 'Apply', tooltip: '', isEnabled: true };
  return undefined;
}
