import { Component } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { provideRouter, Router } from '@angular/router';
import { CrashReportClient } from '../../telemetry/crash-report-client.ts';
import { ScreenTimes } from './screen-times.service.ts';

@Component({ template: '' })
class Screen {}

it('measures each change of the screen until it shows, and tells nothing of the folder in it', async () => {
  const seen: string[] = [];
  const startSpan = (name: string) => {
    seen.push(name);
    return () => seen.push(`${name} shows`);
  };
  const routes = [
    { path: 'stuck', canActivate: [() => false], component: Screen },
    { path: '**', component: Screen },
  ];
  TestBed.configureTestingModule({
    providers: [provideRouter(routes), { provide: CrashReportClient, useValue: { startSpan } }],
  });
  TestBed.inject(ScreenTimes);
  for (const url of ['/', '/workspace?cwd=%2Fhome%2Fmira', '/stuck']) {
    await TestBed.inject(Router).navigateByUrl(url);
    await vi.waitFor(() => expect(seen.at(-1)).toContain('shows'));
  }
  expect(seen).toEqual(['dashboard', 'dashboard shows', 'workspace', 'workspace shows', 'stuck', 'stuck shows']);
});
