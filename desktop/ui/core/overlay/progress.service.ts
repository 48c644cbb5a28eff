import { Injectable } from '@angular/core';
import { map, type Observable, Subject } from 'rxjs';
import { type ProgressTask, TaskInfo, TaskState } from './task-info.ts';

/** The background tasks that the toolbar lists while they run. */
@Injectable({ providedIn: 'root' })
export class ProgressService {
  private readonly tasks = new Map<number, TaskInfo>();
  private readonly published = new Subject<TaskInfo[]>();
  private nextId = 0;

  /** Nobody hears of the task before its first `updateTask`. Tasks that have ended make room. */
  registerTask(options: { name?: string; description?: string; determinate?: boolean }): ProgressTask {
    const task: ProgressTask = {
      id: this.nextId++,
      name: options.name ?? 'Task',
      description: options.description ?? 'An anonymous task that does something.',
      determinate: options.determinate ?? true,
      progress: 0,
      time: new Date(),
      state: TaskState.inProgress,
      infoActions: [],
      successActions: [],
    };
    for (const [id, info] of this.tasks) if (!info.inProgress()) this.tasks.delete(id);
    this.tasks.set(task.id, new TaskInfo(task));
    return task;
  }

  updateTask(task: ProgressTask): boolean {
    if (!this.tasks.has(task.id) || task.state !== TaskState.inProgress) return false;
    if (task.progress >= 1) {
      task.state = TaskState.done;
      if (!task.determinate) return this.removeTask(task.id);
      task.successActions = [this.removal('Done', task)];
    }
    return this.store(task);
  }

  /** Leaves the task's own `onCancel` to whoever offers the button. */
  cancelTask(task: ProgressTask): boolean {
    if (!this.tasks.has(task.id)) return false;
    task.state = TaskState.cancelled;
    task.infoActions = [this.removal('Close', task)];
    return this.store(task);
  }

  removeTask(id: number): boolean {
    const removed = this.tasks.delete(id);
    if (removed) this.publish();
    return removed;
  }

  getProgressObservable(): Observable<TaskInfo[]> {
    return this.published;
  }

  getDeterminateProgressObservable(): Observable<TaskInfo[]> {
    return this.published.pipe(map((tasks) => tasks.filter((task) => task.isDeterminate())));
  }

  getIndeterminateProgressObservable(): Observable<TaskInfo[]> {
    return this.published.pipe(map((tasks) => tasks.filter((task) => !task.isDeterminate())));
  }

  private removal(label: string, task: ProgressTask): { label: string; onSuccess: () => void } {
    return { label, onSuccess: () => void this.removeTask(task.id) };
  }

  private store(task: ProgressTask): true {
    this.tasks.set(task.id, new TaskInfo(task));
    this.publish();
    return true;
  }

  private publish(): void {
    this.published.next([...this.tasks.values()]);
  }
}
