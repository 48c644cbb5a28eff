import { existsSync, mkdirSync } from 'node:fs';
import { TestBed } from '@angular/core/testing';
import { installNodeHost } from '../../testing/node-host.ts';
import { CrashReports } from '../log/analytics.ts';
import { OpenDialogService } from './open-dialog.service.ts';

const find = <T extends HTMLElement>(selector: string) => document.querySelector<T>(`orvik-folder-picker ${selector}`)!;
const folders = () => [...document.querySelectorAll('.folder')].map((row) => row.textContent.trim());

let marks: unknown[];
beforeEach(() => {
  marks = [];
  const setSpanAttribute = (...mark: unknown[]) => void marks.push(mark);
  TestBed.configureTestingModule({ providers: [{ provide: CrashReports, useValue: { setSpanAttribute } }] });
});

it('holds the window while the system asks', async () => {
  const held: boolean[] = [];
  const answers = [['/art'], null];
  const starts: unknown[] = [];
  const showOpenDialog = ({ defaultPath }: { defaultPath?: string }) => {
    held.push(document.body.inert);
    starts.push(defaultPath);
    return answers.shift()!;
  };
  const { home } = installNodeHost({ calls: { showOpenDialog } }).boot;
  const dialogs = TestBed.inject(OpenDialogService);
  expect(await dialogs.showBlockingOpenDialog({})).toEqual(['/art']);
  expect(await dialogs.showBlockingOpenDialog({ defaultPath: `${home}/not/there` })).toBeUndefined();
  expect(starts).toEqual([undefined, home]);
  expect([held, document.body.inert]).toEqual([[true, true], false]);
  expect(marks[0]).toEqual(['orvik.expected_blocking_dialog', true]);
});

it('walks through folders itself where the system has no dialog for them', async () => {
  const showOpenDialog = () => Promise.reject(Object.assign(new Error('none'), { code: 'ENOSYS' }));
  const { home } = installNodeHost({ calls: { showOpenDialog } }).boot;
  for (const folder of ['art 10', 'art 9', 'art 9/harbour']) mkdirSync(`${home}/${folder}`);
  const dialogs = TestBed.inject(OpenDialogService);
  const chosen = dialogs.showBlockingOpenDialog({ properties: ['openDirectory', 'createDirectory'] });
  await vi.waitFor(() => expect(folders()).toEqual(['art 9', 'art 10']));
  find('.folder').click();
  await vi.waitFor(() => expect(folders()).toEqual(['harbour']));

  const enter = (label: string, text: string) => {
    const field = find<HTMLInputElement>(`[aria-label="${label}"]`);
    field.value = text;
    field.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter' }));
  };
  const create = (name: string) => enter('Name of a new folder', name);
  create('\0');
  await vi.waitFor(() => expect(find('.empty').textContent).toMatch(/null bytes/));
  create('quay');
  await vi.waitFor(() => expect(find('.empty').textContent).toBe('There are no folders here.'));
  expect(existsSync(`${home}/art 9/quay`)).toBe(true);
  enter('Folder', '../harbour/');
  await vi.waitFor(() =>
    expect(find<HTMLButtonElement>('#id-orvik-folder-picker-clickable-choose button').disabled).toBe(false),
  );
  find('#id-orvik-folder-picker-clickable-choose').click();
  expect(await chosen).toEqual([`${home}/art 9/harbour`]);
});
