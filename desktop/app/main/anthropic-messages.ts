import type { ChatMessage, TokenUsage, ToolDefinition, ToolUse } from '../shared/ai-requests.ts';
import { AiFailure, answerLines, type AiService } from './ai-answer.ts';
import type { LongTexts } from './ai-pictures.ts';
import { isSecureAddress } from './secure-address.ts';

const DEFAULT_MODEL = 'claude-sonnet-4-6';

export interface Conversation {
  model: string;
  system: string;
  messages: ChatMessage[];
  tools?: ToolDefinition[];
  longTexts?: LongTexts;
}

export interface AnthropicAccess {
  /** Over HTTPS, or to this machine. */
  address: string;
  /** The key in plain text, or "" when none is usable. */
  key(): Promise<string>;
  timeoutMs?: number;
}

export type MessagePiece = { text: string } | { usage: TokenUsage } | MessageEnd;

export interface MessageEnd {
  done: true;
  stopReason: string | null;
  toolUses: ToolUse[];
}

/** The fields of the service's events that are used here. */
interface ServiceEvent {
  type?: string;
  index?: number;
  message?: { usage?: { input_tokens?: number; output_tokens?: number } };
  usage?: { output_tokens?: number };
  content_block?: { type?: string; id: string; name: string };
  delta?: { type?: string; text?: string; partial_json?: string; stop_reason?: string | null };
  error?: { message?: string; type?: string };
}

/** Asks the service for the next message of a conversation. */
export async function* streamMessage(
  tag: string,
  access: AnthropicAccess,
  { model, system, messages, tools = [], longTexts }: Conversation,
  signal: AbortSignal,
): AsyncGenerator<MessagePiece> {
  const key = await access.key();
  if (!key) throw new AiFailure('Anthropic API key is not configured. Add it in Settings.');
  const address = new URL('/v1/messages', access.address);
  if (!isSecureAddress(address)) throw new AiFailure('The Anthropic address must use https.');
  const service: AiService = {
    tag,
    refused: (status) => `Anthropic API error ${status}`,
    timedOut: 'Request timed out.',
    unreachable: 'Network error reaching Anthropic.',
  };
  const lines = answerLines(service, {
    address,
    headers: { 'x-api-key': key, 'anthropic-version': '2023-06-01' },
    body: {
      model: model || DEFAULT_MODEL,
      max_tokens: 8192,
      stream: true,
      system,
      messages,
      ...(tools.length && { tools }),
    },
    longTexts,
    signal,
    secret: key,
    timeoutMs: access.timeoutMs,
  });
  yield* readMessage(lines);
}

/** Reads the events of one message. */
export async function* readMessage(lines: AsyncIterable<string>): AsyncGenerator<MessagePiece> {
  const tools = new Map<number | undefined, { id: string; name: string; input: string }>();
  let stopReason: string | null = null;
  for await (const line of lines) {
    const { type, index, message, usage, content_block: block, delta, error } = readEvent(line);
    if (type === 'error') throw new AiFailure(error?.message || error?.type || 'Stream error.');
    if (type === 'message_start' && message?.usage) {
      const { input_tokens: input = 0, output_tokens: output = 0 } = message.usage;
      yield { usage: { input, output } };
    } else if (type === 'content_block_start' && block?.type === 'tool_use') {
      tools.set(index, { id: block.id, name: block.name, input: '' });
    } else if (type === 'content_block_delta' && delta?.type === 'text_delta') {
      yield { text: delta.text ?? '' };
    } else if (type === 'content_block_delta' && delta?.type === 'input_json_delta') {
      const tool = tools.get(index);
      if (tool) tool.input += delta.partial_json ?? '';
    } else if (type === 'message_delta' && usage) {
      stopReason = delta?.stop_reason ?? stopReason;
      yield { usage: { output: usage.output_tokens ?? 0 } };
    }
  }
  const toolUses = [...tools.values()].map(({ id, name, input }) => ({ id, name, input: readObject(input) }));
  yield { done: true, stopReason, toolUses };
}

const readEvent = (line: string): ServiceEvent => (line.startsWith('data: ') ? readObject(line.slice(6)) : {});

/** Parses a JSON object; anything else gives an empty one. */
function readObject(text: string): Record<string, unknown> {
  try {
    const value: unknown = JSON.parse(text);
    return typeof value === 'object' && value && !Array.isArray(value) ? (value as Record<string, unknown>) : {};
  } catch {
    return {};
  }
}
