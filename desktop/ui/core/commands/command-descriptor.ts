import type { CommandId } from './command-id.ts';

/** Who runs a command by its name. A person's click is none of these: it dispatches directly. */
export const InvocationSource = { Cdp: 'cdp', Script: 'script', Console: 'console' } as const;
export type InvocationSource = (typeof InvocationSource)[keyof typeof InvocationSource];

/** Who answers the questions of a flow: the person at the window, or the caller in the payload's `answers`. */
export const InteractionMode = { PromptUser: 'promptUser', CallerDecided: 'callerDecided' } as const;
export type InteractionMode = (typeof InteractionMode)[keyof typeof InteractionMode];

export const ValidationOutcome = { Valid: 'valid', Invalid: 'invalid' } as const;
export type ValidationOutcome = (typeof ValidationOutcome)[keyof typeof ValidationOutcome];

export type ValidationResult<T> =
  | { outcome: typeof ValidationOutcome.Valid; value: T }
  | { outcome: typeof ValidationOutcome.Invalid; error: string };

export type Payload = Record<string, unknown>;

/** What a calling program is told about a command. */
export interface CommandDescriptor {
  id: CommandId;
  title: string;
  category: string;
  description: string;
  /** A line of prose for each payload field. Documentation only: `validate` does the checking. */
  payloadSchema: Readonly<Record<string, string>>;
  validate?(payload: unknown, source: InvocationSource): ValidationResult<Payload>;
  /** Whether the command can run right now; always when absent. */
  when?(): boolean;
  /** False keeps the command from callers by name. */
  agentInvokable?: boolean;
}

/** Runs one command; resolves true when the operation went ahead. */
export type CommandHandler = (payload: object) => Promise<boolean>;
