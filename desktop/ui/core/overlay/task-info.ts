export const TaskState = { inProgress: 0, done: 1, cancelled: 2 } as const;
export type TaskState = (typeof TaskState)[keyof typeof TaskState];

/** A button of a task that has ended. */
export interface TaskAction {
  label: string;
  onSuccess: () => void;
}

/** A background task in the hands of its flow, which changes it and then calls `updateTask`. */
export interface ProgressTask {
  readonly id: number;
  name: string;
  description: string;
  /** The progress value means something. */
  determinate: boolean;
  /** From 0 to 1; 1 ends the task. */
  progress: number;
  time: Date;
  state: TaskState;
  infoActions: TaskAction[];
  successActions: TaskAction[];
  onCancel?: () => void;
}

/** What a task was when it was last updated. */
export class TaskInfo {
  private readonly task: Readonly<ProgressTask>;

  constructor(task: ProgressTask) {
    this.task = { ...task, infoActions: [...task.infoActions], successActions: [...task.successActions] };
  }

  getName(): string {
    return this.task.name;
  }
  getDescription(): string {
    return this.task.description;
  }
  isDeterminate(): boolean {
    return this.task.determinate;
  }
  getProgress(): number {
    return this.task.progress;
  }
  getProgressPercentage(): number {
    return 100 * this.task.progress;
  }
  getTime(): Date {
    return this.task.time;
  }

  getState(): TaskState {
    return this.task.state;
  }
  inProgress(): boolean {
    return this.task.state === TaskState.inProgress;
  }
  isDone(): boolean {
    return this.task.state === TaskState.done;
  }
  isCancelled(): boolean {
    return this.task.state === TaskState.cancelled;
  }

  getSuccessActions(): TaskAction[] {
    return this.task.successActions;
  }
  hasSuccessActions(): boolean {
    return this.task.successActions.length > 0;
  }
  getInfoActions(): TaskAction[] {
    return this.task.infoActions;
  }
  hasInfoActions(): boolean {
    return this.task.infoActions.length > 0;
  }

  hasCancelAction(): boolean {
    return this.task.onCancel !== undefined;
  }
  getOnCancel(): (() => void) | undefined {
    return this.task.onCancel;
  }
  executeOnCancel(): void {
    this.task.onCancel?.();
  }
}
