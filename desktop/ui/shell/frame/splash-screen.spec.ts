import { TestBed } from '@angular/core/testing';
import { Router, provideRouter } from '@angular/router';
import { Component } from '@angular/core';
import { installNodeHost } from '../../testing/node-host.ts';
import { PRESSED } from './last-screen.ts';
import { SplashScreenService } from './splash-screen.service.ts';

@Component({ template: '' })
class AnyScreen {}

beforeEach(() => void installNodeHost());
afterEach(() => document.body.replaceChildren());

const frame = (name: string, attributes = ''): string =>
  `<vex-layout><button>Dashboard</button><ul><li><button aria-label="${name}" ${attributes}></button></li></ul></vex-layout>`;

/** Opens a window whose last first screen had a pressed button, and gives what is pressed once the new one is drawn. */
async function open(last: string, now: string): Promise<string[]> {
  document.body.innerHTML = `<div id="vex-splash-screen"><div class="last-screen">${frame(last, PRESSED)}</div></div>`;
  TestBed.configureTestingModule({ providers: [provideRouter([{ path: '**', component: AnyScreen }])] });
  const splash = TestBed.inject(SplashScreenService);
  await TestBed.inject(Router).navigateByUrl('/');
  expect(document.querySelector<HTMLElement>('#vex-splash-screen')!.style.display).toBe('');
  document.body.insertAdjacentHTML('beforeend', `<orvik-root>${frame(now)}</orvik-root>`);
  const pressed: string[] = [];
  document.body.addEventListener('click', ({ target }) => pressed.push((target as Element).ariaLabel!));
  splash.hide();
  expect(document.querySelector('.last-screen')).toBeNull();
  return pressed;
}

it('presses what was pressed on the last screen, but nothing else that has taken its place', async () => {
  expect(await open('Saltmarsh', 'Saltmarsh')).toEqual(['Saltmarsh']);
  TestBed.resetTestingModule();
  expect(await open('Saltmarsh', 'Harbour')).toEqual([]);
});

it('never covers another screen, such as that of a failure', async () => {
  document.body.innerHTML = `<div id="vex-splash-screen">${frame('Saltmarsh')}</div>`;
  TestBed.configureTestingModule({ providers: [provideRouter([{ path: '**', component: AnyScreen }])] });
  TestBed.inject(SplashScreenService);
  for (const url of ['/', '/error']) await TestBed.inject(Router).navigateByUrl(url);
  expect(document.querySelector<HTMLElement>('#vex-splash-screen')!.style.display).toBe('none');
});
