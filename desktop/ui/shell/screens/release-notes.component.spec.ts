import { mkdirSync, writeFileSync } from 'node:fs';
import { ErrorHandler } from '@angular/core';
import { TestBed, type ComponentFixture } from '@angular/core/testing';
import { AddressBarStateService, AppViewUIFlowService } from '../../core/index.ts';
import { drawn } from '../../testing/dialogs.ts';
import { installNodeHost } from '../../testing/node-host.ts';
import { ReleaseNotesComponent } from './release-notes.component.ts';

let opened: string[];
let went: string[];
let failures: unknown[];
let screen: ComponentFixture<ReleaseNotesComponent>;

async function visit(notes?: string): Promise<HTMLElement> {
  const { cwd } = installNodeHost({ calls: { openExternal: (url) => void opened.push(url) } }).boot;
  mkdirSync(`${cwd}/extra`, { recursive: true });
  if (notes !== undefined) writeFileSync(`${cwd}/extra/releasenotes.md`, notes);
  TestBed.configureTestingModule({
    providers: [
      { provide: AppViewUIFlowService, useValue: { navigateToScreenUIFlow: async (url: string) => went.push(url) } },
      { provide: ErrorHandler, useValue: { handleError: (error: unknown) => failures.push(error) } },
    ],
  });
  screen = TestBed.createComponent(ReleaseNotesComponent);
  const page = screen.nativeElement as HTMLElement;
  await drawn();
  await vi.waitFor(() => expect(page.querySelector('article')!.innerHTML || failures.length).toBeTruthy());
  return page;
}

beforeEach(() => {
  [opened, went, failures] = [[], [], []];
  Element.prototype.scrollIntoView = () => {};
});

it('opens outside links in the browser, and nothing else', async () => {
  const page = await visit(
    '# New\n\nSee [this](#new), [that](other.md), [here](http://127.0.0.1:4200/) or [there](https://example.org/a).',
  );
  page.querySelector('p')!.click();
  const handled = [...page.querySelectorAll('a')].map((link) => {
    const click = new MouseEvent('click', { bubbles: true, cancelable: true });
    return !link.dispatchEvent(click);
  });
  // None of them may replace the program's page.
  expect(handled).toEqual([true, true, true, true]);
  expect(opened).toEqual(['https://example.org/a']);
});

it('goes back to the dashboard by the Escape key, also when there are no notes', async () => {
  const page = await visit();
  expect(failures).toHaveLength(1);
  const key = new KeyboardEvent('keydown', { key: 'Escape', bubbles: true, cancelable: true });
  page.querySelector('button')!.dispatchEvent(key);
  expect([went, key.defaultPrevented]).toEqual([['/'], true]);
});

it('gives its name to the window while it shows', async () => {
  document.title = 'saltmarsh';
  await visit('# New');
  const names = () => [document.title, TestBed.inject(AddressBarStateService).getCurrentLabel()];
  expect(names()).toEqual(['Release Notes', 'Release Notes']);
  screen.destroy();
  expect(names()).toEqual(['saltmarsh', '']);
});
