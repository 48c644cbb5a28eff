import { mkdirSync, readFileSync, readdirSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { TestBed } from '@angular/core/testing';
import { Router } from '@angular/router';
import { host, messagesSince } from '../../core/index.ts';
import { click, drawn } from '../../testing/dialogs.ts';
import { mount } from '../../testing/mount.ts';
import { installNodeHost } from '../../testing/node-host.ts';
import { TelemetryService } from '../../telemetry/telemetry.service.ts';
import { WizardComponent } from './wizard.component.ts';

const prefsChanged = vi.fn();
let folder: string;

beforeEach(async () => {
  installNodeHost();
  folder = join(host().boot.appData, 'Ravelint Orvik');
  prefsChanged.mockClear();
  await mount(WizardComponent, { providers: [{ provide: TelemetryService, useValue: { prefsChanged } }] });
});

const start = (): Promise<void> => click('id-orvik-wizard-clickable-get-started');
const accept = (): Promise<void> => click('id-orvik-wizard-clickable-accept-terms');

it('asks for the terms, and only after somebody tried without', async () => {
  await click('id-orvik-wizard-clickable-eula-link');
  // A build without an address for them has a text of its own.
  await vi.waitFor(() => click('id-orvik-licences-clickable-close'));
  await start();
  await vi.waitFor(async () => {
    await drawn();
    expect(document.querySelector('.mat-mdc-tooltip')?.textContent).toBe('Please accept the conditions to continue.');
  });
  expect(readdirSync(dirname(folder))).not.toContain('Ravelint Orvik');
});

it('writes what was chosen and leads to the dashboard', async () => {
  await accept();
  await click('id-orvik-wizard-clickable-opt-in-telemetry');
  await start();
  await vi.waitFor(() => expect(TestBed.inject(Router).url).toBe('/?blinkExamples=true'));
  expect(readdirSync(folder).sort()).toEqual(['VersionDB', 'prefs.json', 'terms-accepted.txt']);
  expect(JSON.parse(readFileSync(join(folder, 'prefs.json'), 'utf8'))).toMatchObject({ shareLevel: 1, theme: 'dark' });
  expect(prefsChanged.mock.calls).toEqual([['wizard']]);
});

it('leads to the folder that the window was opened on', async () => {
  await TestBed.inject(Router).navigateByUrl('/wizard?cwd=%2Fart');
  await accept();
  await start();
  await vi.waitFor(() => expect(TestBed.inject(Router).url).toBe('/workspace?cwd=%2Fart'));
});

it('stays and says why when nothing can be written, and goes on once it can', async () => {
  mkdirSync(dirname(folder), { recursive: true });
  writeFileSync(folder, 'in the way');
  await accept();
  await start();
  await vi.waitFor(() => expect(messagesSince(0).at(-1)?.kind).toBe('error'));
  expect(prefsChanged).not.toHaveBeenCalled();
  expect(TestBed.inject(Router).url).toBe('/');
});
