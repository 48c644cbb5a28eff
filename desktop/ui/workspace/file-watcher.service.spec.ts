import { mkdirSync, writeFileSync } from 'node:fs';
import { TestBed } from '@angular/core/testing';
import { provideRouter } from '@angular/router';
import { firstValueFrom } from 'rxjs';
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
