import { type StateKey, STATE_KEYS } from './state-key.ts';
import { Injectable, InjectionToken, type Provider, type Type } from '@angular/core';

export type StateSnapshot = Record<string, unknown>;

/** A short type text ("string|null") and a sentence. */
export interface StateField {
  type: string;
  doc: string;
}

/** Holds the documentation of a contributor's fields to the fields of its snapshot. */
export type StateFields<C extends { getStateSnapshot(): object }> = Readonly<
  Record<keyof ReturnType<C['getStateSnapshot']>, StateField>
>;

/** A service that shows calling programs one part of what the window believes. */
export interface StateContributor {
  /** The name under which it is read. */
  readonly stateKey: StateKey;
  readonly stateDescription: string;
  readonly stateFields: Readonly<Record<string, StateField>>;
  /** Plain values, built afresh at each call. */
  getStateSnapshot(): StateSnapshot;
}

export const STATE_CONTRIBUTORS = new InjectionToken<readonly StateContributor[]>('STATE_CONTRIBUTORS');

/** Adds a service to the contributors. */
export function provideStateContributor(service: Type<StateContributor>): Provider {
  return { provide: STATE_CONTRIBUTORS, useExisting: service, multi: true };
}

/** Lets a program see what the application believes, without reading the screen. */
@Injectable({ providedIn: 'root' })
export class StateInspector {
  private readonly contributors = new Map<string, StateContributor>();

  register(contributor: StateContributor): void {
    const key = contributor.stateKey;
    if (this.contributors.has(key)) throw new Error(`StateInspector: state key '${key}' is already registered.`);
    this.contributors.set(key, contributor);
  }

  listState(): { key: string; description: string; fields: StateContributor['stateFields'] }[] {
    return this.inOrder().map(({ stateKey, stateDescription, stateFields }) => ({
      key: stateKey,
      description: stateDescription,
      fields: stateFields,
    }));
  }

  getState(key: string): StateSnapshot {
    const contributor = this.contributors.get(key);
    if (contributor) return contributor.getStateSnapshot();
    const known = [...this.contributors.keys()].sort().join(', ') || '(none registered)';
    throw new Error(`StateInspector: no state registered under '${key}'. Known keys: ${known}.`);
  }

  getAllState(): Record<string, StateSnapshot> {
    return Object.fromEntries(this.inOrder().map(({ stateKey }) => [stateKey, this.getState(stateKey)]));
  }

  /** Whichever area registered first. */
  private inOrder(): StateContributor[] {
    return STATE_KEYS.flatMap((key) => this.contributors.get(key) ?? []);
  }

  /** Looks again and again until the predicate holds; it runs at least once. */
  async waitFor(
    key: string,
    predicate: (snapshot: StateSnapshot) => boolean,
    timeoutMs = 15_000,
    pollMs = 100,
  ): Promise<StateSnapshot> {
    const deadline = performance.now() + timeoutMs;
    for (;;) {
      const snapshot = this.getState(key);
      let thrown = '';
      try {
        if (predicate(snapshot)) return snapshot;
      } catch (error) {
        thrown = ` Predicate last threw: ${error instanceof Error ? error.message : String(error)}.`;
      }
      if (performance.now() >= deadline) {
        throw new Error(
          `StateInspector.waitFor('${key}') timed out after ${timeoutMs}ms.${thrown} Last observed state: ${JSON.stringify(snapshot)}`,
        );
      }
      await new Promise((resolve) => setTimeout(resolve, pollMs));
    }
  }
}
