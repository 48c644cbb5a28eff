import { Component } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { MatDialog } from '@angular/material/dialog';
import { LoadingOverlayService } from '../../core/index.ts';
import { click, drawn, textOf } from '../../testing/dialogs.ts';
import { mount } from '../../testing/mount.ts';
import { LoadingOverlayComponent } from './loading-overlay.component.ts';

const id = 'id-orvik-loading-overlay-comparable-progress';

it('says how far an operation is, and lets the user cancel one that can be', async () => {
  await mount(LoadingOverlayComponent);
  const overlay = TestBed.inject(LoadingOverlayService);
  expect(document.getElementById('id-orvik-loading-overlay-root')).toBeNull();

  overlay.show('Submitting');
  await drawn();
  expect(textOf('id-orvik-loading-overlay-comparable-title')).toBe('Submitting');
  for (const [progress, text, value] of [
    [null, 'Working', null],
    [0, '0%', '0'],
    [0.125, '13%', '13'],
  ] as const) {
    overlay.setProgress(progress);
    await drawn();
    const bar = document.getElementById(id)!;
    expect([bar.getAttribute('aria-valuetext'), bar.getAttribute('aria-valuenow')]).toEqual([text, value]);
  }

  const cancelled = vi.fn();
  overlay.setCancellable(cancelled);
  await drawn();
  await click('id-orvik-loading-overlay-clickable-cancel');
  expect(cancelled).toHaveBeenCalledOnce();
  overlay.setCancellable(null);
  await drawn();
  expect(document.getElementById('id-orvik-loading-overlay-clickable-cancel')).toBeNull();
});

@Component({ template: '<button>No</button>' })
class Question {}

function ask(): void {
  const question = TestBed.inject(MatDialog).open(Question);
  setTimeout(() => question.close(), 50);
}

it.each([
  ['what it covered', 'submit', () => undefined],
  ['what it covered, once a question has been answered', 'submit', ask],
  ['what follows when that is disabled', 'next', (button: HTMLButtonElement) => (button.disabled = true)],
  ['the same button drawn anew', 'submit', (button: HTMLButtonElement) => button.replaceWith(button.cloneNode(true))],
  ['what follows when all around it is gone', 'next', (button: HTMLButtonElement) => button.parentElement!.remove()],
])('gives the keyboard back to %s', async (_, expected, change) => {
  await mount(LoadingOverlayComponent);
  const overlay = TestBed.inject(LoadingOverlayService);
  const section = document.body.appendChild(document.createElement('section'));
  section.innerHTML = '<button id="head"></button><p><button id="submit"></button></p><button id="next"></button>';
  const button = document.getElementById('submit') as HTMLButtonElement;
  button.focus();
  overlay.show('Submitting');
  await drawn();
  button.blur();
  change(button);
  overlay.hide();
  await vi.waitFor(async () => {
    await drawn();
    expect(document.activeElement!.id).toBe(expected);
  });
  section.remove();
});
