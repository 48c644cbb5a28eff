import { computed, DestroyRef, inject, Injectable, signal } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { filter, type Observable } from 'rxjs';
import { ConnectionState, emptyNavigation, newsOf, type WorkdirValue } from '../../core/index.ts';
import type { TimelineTopic } from './timeline-sections.ts';

/** The workspace whose timeline shows, for every section of the column. */
@Injectable()
export class TimelineWorkspace {
  readonly activeNav = signal(emptyNavigation());
  /** Its folder, or the empty text. */
  readonly workdir = computed(() => this.activeNav().workspacePath);
  readonly connectionState = signal<ConnectionState>(ConnectionState.NotConnected);
  readonly isSignedIn = computed(() => this.connectionState() === ConnectionState.ConnectedAndAuthenticated);
  readonly topics = signal<readonly TimelineTopic[]>([]);

  /** Lets a section take part for as long as it lives. */
  join(topic: TimelineTopic): void {
    this.topics.update((topics) => [...topics, topic]);
    inject(DestroyRef).onDestroy(() => this.topics.update((topics) => topics.filter((other) => other !== topic)));
  }

  /** The news of this workspace alone, for as long as the column lives. */
  newsHere<T>(news: Observable<WorkdirValue<T>>): Observable<WorkdirValue<T>> {
    return news.pipe(newsOf(this.workdir), takeUntilDestroyed());
  }

  /** The same for news that name a workspace and nothing else. */
  callsHere(calls: Observable<string>): Observable<string> {
    return calls.pipe(
      filter((workdir) => workdir !== '' && workdir === this.workdir()),
      takeUntilDestroyed(),
    );
  }
}
