import { Prefs } from '../../core/index.ts';
import type { AgentProvider } from '../runs/agent-run.ts';

/** What a provider still needs before it can be asked; nothing when it is set up. */
export function missingSetting(provider: AgentProvider): string | undefined {
  if (provider === 'ollama') return Prefs.getOllamaUrl() ? undefined : 'Ollama URL not set. Go to Settings → Ollama.';
  return Prefs.hasAnthropicApiKey() ? undefined : 'Anthropic API key not set. Go to Settings → Anthropic.';
}
