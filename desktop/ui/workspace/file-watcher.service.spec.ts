import { mkdirSync, writeFileSync } from 'node:fs';
import { TestBed } from '@angular/core/testing';
import { provideRouter } from '@angular/router';
import { filter, firstValueFrom } from 'rxjs';
import { DiskNavigationService } from '../core/index.ts';
import { installNodeHost } from '../testing/node-host.ts';
import { FileWatcherService } from './file-watcher.service.ts';

it('follows the window, tries a missing folder again, and leaves large folders alone', async () => {
  const { home } = installNodeHost().boot;
  mkdirSync(`${home}/ship/.orvik`, { recursive: true });
  mkdirSync(`${home}/full`);
  for (let n = 0; n < 1000; n++) writeFileSync(`${home}/full/${n}`, '');
  TestBed.configureTestingModule({ providers: [provideRouter([])] });
  const navigation = TestBed.inject(DiskNavigationService);
  const watcher = TestBed.inject(FileWatcherService);
  const exceeded: string[] = [];
  watcher.onDirExceedsLimits$.subscribe(({ absPath }) => exceeded.push(absPath));

  // A workspace can show a folder that only its server has.
  await navigation.navigateToDir(`${home}/ship/art`);
  mkdirSync(`${home}/ship/art`);
  const event = firstValueFrom(watcher.onFileChangesDir$);
  let files = 0;
  const working = setInterval(() => {
    watcher.ensureDirectoryWatcher();
    writeFileSync(`${home}/ship/art/hull ${++files}.png`, '');
  }, 200);
  expect(await event).toMatchObject({ nav: { absPath: `${home}/ship/art` }, eventName: 'add' });
  clearInterval(working);

  await navigation.navigateToDir(`${home}/full`);
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect(exceeded).toEqual([]);
  await navigation.navigateToDir(home);
  writeFileSync(`${home}/full/one more`, '');
  await navigation.navigateToDir(`${home}/full`);
  await vi.waitFor(() => expect(exceeded).toEqual([`${home}/full`]));
});

it.each([
  ['gets the keyboard', () => window.dispatchEvent(new Event('focus'))],
  ['is refreshed', () => TestBed.inject(DiskNavigationService).refresh()],
])('follows a folder that another program has made once the window %s', async (_name, look) => {
  const { home } = installNodeHost().boot;
  const folder = `${home}/ship/art`;
  mkdirSync(`${home}/ship/.orvik`, { recursive: true });
  TestBed.configureTestingModule({ providers: [provideRouter([])] });
  const watcher = TestBed.inject(FileWatcherService);
  const starts = () => firstValueFrom(watcher.onStartWatching$.pipe(filter(({ absPath }) => absPath === folder)));
  const missed = starts();
  await TestBed.inject(DiskNavigationService).navigateToDir(folder);
  await missed;
  mkdirSync(folder);
  const started = starts();
  look();
  await started;
  const event = firstValueFrom(watcher.onFileChangesDir$);
  writeFileSync(`${folder}/hull.png`, '');
  expect(await event).toMatchObject({ eventName: 'add', eventRelpath: 'hull.png' });
});
