import { TestBed } from '@angular/core/testing';
import { provideIcons } from '@ng-icons/core';
import { featherEye } from '@ng-icons/feather-icons';
import { DropZoneComponent } from './drop-zone.component.ts';
import { ToggleButtonComponent } from './toggle-button.component.ts';
import { ToggleGroupComponent } from './toggle-group.component.ts';

beforeEach(() => TestBed.configureTestingModule({ providers: [provideIcons({ featherEye })] }));

it('marks the picked option, until its owner says otherwise, and passes over disabled ones', async () => {
  const group = TestBed.createComponent(ToggleGroupComponent);
  const host = group.nativeElement as HTMLElement;
  const picked: number[] = [];
  group.componentInstance.onToggle.subscribe((index) => picked.push(index));
  const inputs = { options: ['List', 'Grid', 'Wall'], icons: ['featherEye'], disabledOptions: [false, false, true] };
  for (const [name, value] of Object.entries(inputs)) group.componentRef.setInput(name, value);
  await group.whenStable();
  const pressed = () => [...host.querySelectorAll('[aria-pressed="true"]')].map((each) => each.textContent?.trim());
  expect([host.querySelectorAll('ng-icon').length, pressed()]).toEqual([1, ['List']]);
  for (const button of host.querySelectorAll('button')) button.click();
  await group.whenStable();
  expect([picked, pressed()]).toEqual([[0, 1], ['Grid']]);
  group.componentRef.setInput('selected', -1);
  await group.whenStable();
  expect(pressed()).toEqual([]);
});

it('flips a switch, but not a disabled one', async () => {
  const toggle = TestBed.createComponent(ToggleButtonComponent);
  const button = () => (toggle.nativeElement as HTMLElement).querySelector('button')!;
  const states: boolean[] = [];
  toggle.componentInstance.onToggle.subscribe((on) => states.push(on));
  await toggle.whenStable();
  button().click();
  toggle.componentRef.setInput('disabled', true);
  await toggle.whenStable();
  button().click();
  expect([states, button().ariaPressed]).toEqual([[true], 'true']);
});

it.each([
  [3, '3px'],
  [12, '8px'],
])('rounds the frame inside a hint of radius %s', async (radius, frame) => {
  const zone = TestBed.createComponent(DropZoneComponent);
  const hint = () => (zone.nativeElement as HTMLElement).querySelector<HTMLElement>('.drop-hint');
  await zone.whenStable();
  expect(hint()).toBeNull();
  zone.componentRef.setInput('active', true);
  zone.componentRef.setInput('radius', radius);
  await zone.whenStable();
  expect(hint()!.style.getPropertyValue('--frame-radius')).toBe(frame);
});
