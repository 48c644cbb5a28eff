import { computed, Injectable, signal } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { filter, type Observable } from 'rxjs';
import { emptyNavigation, type WorkdirValue } from '../../core/index.ts';
import { isActiveWorkspaceCwd } from '../../widgets/index.ts';

/** The workspace whose timeline shows. */
@Injectable()
export class TimelineWorkspace {
  readonly activeNav = signal(emptyNavigation());
  /** Its folder, or the empty text. */
  readonly workdir = computed(() => this.activeNav().workspacePath);

  /** The news of this workspace alone, for as long as the column lives. */
  newsHere<T>(news: Observable<WorkdirValue<T>>): Observable<WorkdirValue<T>> {
    return news.pipe(
      filter((value) => isActiveWorkspaceCwd(value.getCwd(), this.activeNav())),
      takeUntilDestroyed(),
    );
  }

  /** The same for news that name a workspace and nothing else. */
  callsHere(calls: Observable<string>): Observable<string> {
    return calls.pipe(
      filter((workdir) => isActiveWorkspaceCwd(workdir, this.activeNav())),
      takeUntilDestroyed(),
    );
  }
}
