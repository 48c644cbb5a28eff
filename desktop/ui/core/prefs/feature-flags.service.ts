import { Injectable, type Signal } from '@angular/core';
import { toSignal } from '@angular/core/rxjs-interop';
import { filter, map, type Observable, Subject } from 'rxjs';
import { Prefs } from './prefs.ts';

export const IGNORE_MENUS_FLAG = '$ignore.menus';
export const TIMELINE_DELETE_FLAG = '$timeline.delete';
export const TERMINAL_FLAG = '$terminal';
export const AGENTS_FLAG = '$agents';
export const CHAT_FLAG = '$chat';
export const REVIEW_STATUS_FLAG = '$review.status';

const knownFlags = [
  IGNORE_MENUS_FLAG,
  '$timeline.managed',
  TIMELINE_DELETE_FLAG,
  TERMINAL_FLAG,
  AGENTS_FLAG,
  CHAT_FLAG,
  REVIEW_STATUS_FLAG,
];

export interface FeatureToggle {
  name: string;
  active: boolean;
}

/** Features that stay hidden until someone types their flag into the address bar. */
@Injectable({ providedIn: 'root' })
export class FeatureFlagsService {
  private readonly active = new Set(Prefs.getChatFeatureEnabled() ? [CHAT_FLAG] : []);
  private readonly toggled = new Subject<FeatureToggle>();
  readonly onToggleFeatureFlag$: Observable<FeatureToggle> = this.toggled;

  toggleFeatureFlag(flag: string, on: boolean): void {
    if (flag === AGENTS_FLAG) Prefs.setAgentsFeatureEnabled(on);
    if (flag === CHAT_FLAG) Prefs.setChatFeatureEnabled(on);
    if (on) this.active.add(flag);
    else this.active.delete(flag);
    this.toggled.next({ name: flag, active: on });
  }

  /** The flag that a text begins with, or the empty text. */
  isFeatureFlag(text: string): string {
    return knownFlags.find((flag) => text.startsWith(flag)) ?? '';
  }

  /** Reads "$chat" or "$chat off"; nothing when the text is no flag. */
  parseFeatureCommand(text: string): { flag: string; active: boolean } | undefined {
    const command = text.trim();
    const flag = this.isFeatureFlag(command);
    if (!flag) return undefined;
    const rest = command.slice(flag.length).trim().toLowerCase();
    return { flag, active: !['off', 'false', '0'].includes(rest) };
  }

  isActive(flag: string): boolean {
    return this.active.has(flag);
  }

  /** Whether a feature is on, now and after each change, for as long as the view stands that is being made. */
  follow(flag: string, initialValue = this.isActive(flag)): Signal<boolean> {
    const changes = this.toggled.pipe(
      filter(({ name }) => name === flag),
      map(({ active }) => active),
    );
    return toSignal(changes, { initialValue });
  }

  /** As the preferences have it, which every window shares. */
  isAgentsEnabled(): boolean {
    return Prefs.getAgentsFeatureEnabled();
  }

  isChatEnabled(): boolean {
    return this.isActive(CHAT_FLAG);
  }
}
