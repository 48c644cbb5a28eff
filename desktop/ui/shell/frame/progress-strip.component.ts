import { Component, computed, inject, linkedSignal } from '@angular/core';
import { toSignal } from '@angular/core/rxjs-interop';
import { MatTooltip } from '@angular/material/tooltip';
import { ProgressService, type TaskInfo } from '../../core/index.ts';

const noTasks: TaskInfo[] = [];

/** The long-running tasks, in the lowest row of the toolbar. */
@Component({
  selector: 'orvik-progress-strip',
  imports: [MatTooltip],
  templateUrl: './progress-strip.component.html',
  styleUrl: './progress-strip.component.css',
})
export class ProgressStripComponent {
  private readonly progressService = inject(ProgressService);
  private readonly determinateTasks = toSignal(this.progressService.getDeterminateProgressObservable(), {
    initialValue: noTasks,
  });
  private readonly indeterminateTasks = toSignal(this.progressService.getIndeterminateProgressObservable(), {
    initialValue: noTasks,
  });

  protected readonly getFirstCancelledIndeterminateTask = computed(() =>
    this.indeterminateTasks().find((task) => task.isCancelled()),
  );
  protected readonly isMoving = computed(
    () => this.indeterminateTasks().length > 0 && !this.getFirstCancelledIndeterminateTask(),
  );
  protected readonly getActiveTask = computed(() => this.determinateTasks()[0]);

  /** Closes when a task comes or goes, and opens by itself when the first one is done. */
  protected readonly getShowActiveTaskDetails = linkedSignal<TaskInfo[], boolean>({
    source: this.determinateTasks,
    computation: (tasks, previous) => {
      const isOpen = previous !== undefined && previous.source.length === tasks.length && previous.value;
      return isOpen || tasks[0]?.isDone() === true;
    },
  });

  protected stateOf(task: TaskInfo): 'done' | 'cancelled' | 'running' {
    return task.isDone() ? 'done' : task.isCancelled() ? 'cancelled' : 'running';
  }

  protected hoverProgressbar(): void {
    this.getShowActiveTaskDetails.set(true);
  }

  protected hideProgressbar(): void {
    this.getShowActiveTaskDetails.set(false);
  }
}
