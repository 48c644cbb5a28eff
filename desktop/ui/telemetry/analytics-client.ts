import { Injectable } from '@angular/core';
import { manifest } from '../../app/shared/manifest.ts';
import { TaskQueue } from '../../../common/task-queue.ts';

type Properties = Record<string, unknown>;

interface AnalyticsEvent {
  event: string;
  user: string;
  /** ISO 8601, UTC. */
  time: string;
  properties: Properties;
}

/** Events wait this long for company, so that one request carries several. */
const gathering = 3000;
/** What an unreachable service can hold back at most. */
const longestQueue = 1000;

/** Sends named events with properties to the analytics service, as long as the user takes part. */
@Injectable({ providedIn: 'root' })
export class AnalyticsClient {
  /** Where events go; with an empty address nothing leaves the machine. */
  address: string = manifest.services.analytics;
  private optedOut = true;
  private user = '';
  private session: Properties = {};
  private queue: AnalyticsEvent[] = [];
  private timer?: ReturnType<typeof setTimeout>;
  private readonly sending = new TaskQueue();

  identify(user: string): void {
    this.user = user;
  }

  /** Properties that every later event carries. */
  register(properties: Properties): void {
    this.session = { ...this.session, ...properties };
  }

  capture(event: string, properties: Properties = {}, how: 'gathered' | 'at once' = 'gathered'): void {
    if (this.optedOut || !this.address) return;
    const { distinctId = this.user, ...rest } = properties;
    const time = new Date().toISOString();
    this.queue.push({ event, user: String(distinctId), time, properties: { ...this.session, ...rest } });
    if (how === 'at once') void this.flush();
    else this.timer ??= setTimeout(() => void this.flush(), gathering);
  }

  optIn(): void {
    this.optedOut = false;
  }

  optOut(): void {
    this.optedOut = true;
  }

  hasOptedOut(): boolean {
    return this.optedOut;
  }

  /** Sends what waits. What can't be delivered goes with the next events. */
  flush(): Promise<void> {
    clearTimeout(this.timer);
    this.timer = undefined;
    return this.sending.run(() => this.send());
  }

  private async send(): Promise<void> {
    const events = this.queue.splice(0);
    if (!events.length) return;
    try {
      // Plain text needs no permission asked of the service first.
      const body = JSON.stringify({ projectKey: manifest.services.analyticsProjectKey, events });
      const headers = { 'content-type': 'text/plain;charset=UTF-8' };
      const reply = await fetch(this.address, { method: 'POST', headers, body, keepalive: body.length < 60_000 });
      if (!reply.ok) throw new Error(`The analytics service responded with ${reply.status}.`);
    } catch {
      this.queue = [...events, ...this.queue].slice(-longestQueue);
    }
  }
}
