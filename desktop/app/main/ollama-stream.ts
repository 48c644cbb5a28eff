import { isIPv4 } from 'node:net';
import type { OllamaStreamRequest } from '../shared/ai-requests.ts';
import { AiFailure, answerLines, type AiService } from './ai-answer.ts';
import type { Piece } from './ai-runs.ts';

const service: AiService = {
  tag: '[ollama]',
  refused: (status) => `Ollama error ${status}`,
  timedOut: 'Ollama request timed out.',
  unreachable: 'Network error reaching Ollama.',
};

interface AnswerLine {
  response?: string;
  done?: boolean;
  error?: string;
  prompt_eval_count?: number;
  eval_count?: number;
}

/** Asks the person's own Ollama server. */
export async function* handleOllamaStream(
  { ollamaUrl, ollamaModel, system, userContent }: OllamaStreamRequest,
  signal: AbortSignal,
  timeoutMs?: number,
): AsyncGenerator<Piece<'agent-chunk'>> {
  const url = URL.parse(ollamaUrl);
  if (!url) throw new AiFailure('Invalid Ollama URL.');
  if (!['http:', 'https:'].includes(url.protocol)) throw new AiFailure('Ollama URL must use http or https.');
  if (!isPrivateOrLoopbackHost(url.hostname))
    console.warn(`[ollama] Sending prompts to a non-private host: ${url.hostname}. Ensure this is a server you trust.`);
  const body = { model: ollamaModel, system, prompt: userContent, stream: true };
  const address = new URL('/api/generate', url);
  for await (const line of answerLines(service, { address, headers: {}, body, signal, timeoutMs })) {
    const { response, done, error, prompt_eval_count: input, eval_count: output } = readLine(line);
    if (error) throw new AiFailure(error);
    if (response) yield { text: response };
    if (!done) continue;
    if (input !== undefined || output !== undefined) yield { usage: { input: input ?? 0, output: output ?? 0 } };
    break;
  }
  yield { done: true };
}

function readLine(line: string): AnswerLine {
  try {
    return (JSON.parse(line) as AnswerLine | null) ?? {};
  } catch {
    return {}; // a blank line, or none of the service's
  }
}

/** Whether a host belongs to this machine or its network, as far as its name tells. */
export function isPrivateOrLoopbackHost(host: string): boolean {
  const name = host.replace(/^\[(.*)\]$/, '$1');
  if (name === 'localhost' || name.endsWith('.local')) return true;
  if (name.includes(':')) return name === '::1' || /^(fe80:|fc|fd)/.test(name);
  if (!isIPv4(name)) return false;
  const [first, second] = name.split('.').map(Number) as [number, number];
  const isPrivate172 = first === 172 && second >= 16 && second <= 31;
  return first === 10 || first === 127 || (first === 192 && second === 168) || isPrivate172;
}
