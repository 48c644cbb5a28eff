import { TestBed } from '@angular/core/testing';
import { ProgressService } from './progress.service.ts';
import type { TaskInfo } from './task-info.ts';

let service: ProgressService;
let listed: string[][];
const names = (tasks: TaskInfo[]) => tasks.map((task) => task.getName());

beforeEach(() => {
  service = TestBed.inject(ProgressService);
  listed = [];
  service.getProgressObservable().subscribe((tasks) => listed.push(names(tasks)));
});

it('keeps a measured task listed as done until its button is pressed', () => {
  const last: TaskInfo[] = [];
  service.getDeterminateProgressObservable().subscribe((tasks) => last.splice(0, 9, ...tasks));
  const task = service.registerTask({ name: 'Copy' });
  expect(listed).toEqual([]);
  task.progress = 0.5;
  expect(service.updateTask(task)).toBe(true);
  expect(last[0]?.getProgressPercentage()).toBe(50);
  task.progress = 1;
  service.updateTask(task);
  expect([last[0]?.isDone(), last[0]?.getSuccessActions()[0]?.label]).toEqual([true, 'Done']);
  last[0]?.getSuccessActions()[0]?.onSuccess();
  expect(listed).toEqual([['Copy'], ['Copy'], []]);
  expect([service.updateTask(task), service.removeTask(task.id)]).toEqual([false, false]);
});

it('drops other tasks at their end, and ended ones when a new one comes', () => {
  const [first, second, third] = ['A', 'B', 'C'].map((name) => service.registerTask({ name, determinate: false }));
  second!.progress = 1;
  expect(service.updateTask(second!)).toBe(true);
  expect(service.cancelTask(first!)).toBe(true);
  expect(service.updateTask(first!)).toBe(false);
  service.updateTask(third!);
  service.updateTask(service.registerTask({ name: 'D' }));
  expect(listed).toEqual([
    ['A', 'C'],
    ['A', 'C'],
    ['A', 'C'],
    ['C', 'D'],
  ]);
});
