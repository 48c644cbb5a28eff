export type AgentProvider = 'anthropic' | 'ollama';

export type AgentRunType =
  | 'code-review'
  | 'changelist-description'
  | 'code-review-fix'
  | 'release-notes'
  | 'agentic-merge';

export interface ImagePreview {
  localPath: string;
  depotPath: string;
  /** What the changelist does to it. */
  action: string;
}

/** One task of an assistant, from the click that started it on. A change makes a new record. */
export interface AgentRun {
  readonly id: string;
  readonly type: AgentRunType;
  readonly provider: AgentProvider;
  readonly label: string;
  readonly workdir: string;
  readonly status: 'running' | 'done' | 'error';
  /** What has arrived so far, as Markdown. */
  readonly output: string;
  readonly startedAt: Date;
  readonly error: string | null;
  /** The same for all runs that one click has started. */
  readonly chainId?: string;
  readonly clNumber?: string;
  /** From depot paths to files on this machine. What a fix may write stands in its own. */
  readonly localFileMap?: ReadonlyMap<string, string>;
  /** What a fix was shown, whole, by local path. */
  readonly sentTexts?: ReadonlyMap<string, string>;
  readonly usage?: { input: number; output: number };
  /** The person has taken the result over. */
  readonly applied?: boolean;
  readonly hadImages?: boolean;
  readonly imagePreviews?: readonly ImagePreview[];
}

export function createRun(
  type: AgentRunType,
  provider: AgentProvider,
  label: string,
  workdir: string,
  chainId?: string,
): AgentRun {
  const id = `${Date.now()}-${Math.random().toString(36).slice(2)}`;
  const chain = chainId === undefined ? {} : { chainId };
  return {
    id,
    type,
    provider,
    label,
    workdir,
    status: 'running',
    output: '',
    startedAt: new Date(),
    error: null,
    ...chain,
  };
}
