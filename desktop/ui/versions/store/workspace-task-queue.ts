import { TaskQueue } from '../../../../common/task-queue.ts';

/** Runs the tasks of each workspace one after the other, in the order in which they came. */
export class WorkspaceTaskQueue {
  private readonly _taskQueues = new Map<string, TaskQueue>();

  enqueue<T>(workdir: string, task: () => Promise<T>): Promise<T> {
    const queue = this._taskQueues.get(workdir) ?? new TaskQueue();
    this._taskQueues.set(workdir, queue);
    return queue.run(task);
  }
}
