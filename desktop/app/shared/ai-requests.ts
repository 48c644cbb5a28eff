// What windows ask of the AI services through the host, and what comes back piece by piece. Types only.

export interface TextBlock {
  type: 'text';
  text: string;
}

export interface ImageBlock {
  type: 'image';
  source: { type: 'base64'; media_type: 'image/png' | 'image/jpeg' | 'image/gif' | 'image/webp'; data: string };
}

/** A picture by its path; the host replaces it by the content. */
export interface ImageFileBlock {
  type: 'image-file';
  path: string;
}

/** A tool call of the model. */
export interface ToolUse {
  id: string;
  name: string;
  input: Record<string, unknown>;
}

export type ToolUseBlock = { type: 'tool_use' } & ToolUse;

export interface ToolResultBlock {
  type: 'tool_result';
  tool_use_id: string;
  content: string;
  is_error?: boolean;
}

export type ChatMessage =
  | { role: 'user'; content: string | (TextBlock | ImageBlock | ToolResultBlock)[] }
  | { role: 'assistant'; content: string | (TextBlock | ToolUseBlock)[] };

export interface ToolDefinition {
  name: string;
  description: string;
  /** A JSON schema of the tool's input. */
  input_schema: Record<string, unknown>;
}

/** One turn, answered on "agent-chunk". The host adds the key. */
export interface AnthropicStreamRequest {
  runId: string;
  /** Empty for the host's choice. */
  model: string;
  system: string;
  userContent: string | (TextBlock | ImageBlock | ImageFileBlock)[];
}

/** One turn with the person's own Ollama server, answered on "agent-chunk". */
export interface OllamaStreamRequest {
  runId: string;
  ollamaUrl: string;
  ollamaModel: string;
  system: string;
  userContent: string;
}

/** A whole conversation with tools, answered on "claude-chat-chunk". */
export interface ChatStreamRequest {
  runId: string;
  model: string;
  system: string;
  messages: ChatMessage[];
  tools: ToolDefinition[];
}

/** Tokens so far; the input is counted once, at the start. */
export interface TokenUsage {
  input?: number;
  output: number;
}

type Piece = { text: string } | { usage: TokenUsage } | { error: string };

/** The first `done` or `error` of a run is its end. */
export type AgentChunk = { runId: string } & (Piece | { done: true });

export type ChatChunk = { runId: string } & (
  | Piece
  | {
      done: true;
      /** Why the model stopped, in its service's own words. */
      stopReason: string | null;
      /** In the order in which the model began them. */
      toolUses: ToolUse[];
    }
);
