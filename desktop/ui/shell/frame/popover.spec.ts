import { Component, inject } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { drawn } from '../../testing/dialogs.ts';
import { PopoverRef, type PopoverCloseEvent, type PopoverContent } from './popover-ref.ts';
import { PopoverService } from './popover.service.ts';

@Component({ template: `<button id="choose" (click)="ref.close('chosen')">Choose</button>` })
class Chooser {
  protected readonly ref = inject(PopoverRef);
}

async function open(content: PopoverContent): Promise<{ ref: PopoverRef; closed: PopoverCloseEvent[] }> {
  const ref = TestBed.inject(PopoverService).open({ origin: document.body, content });
  const closed: PopoverCloseEvent[] = [];
  ref.afterClosed$.subscribe((event) => closed.push(event));
  await drawn();
  return { ref, closed };
}

it('closes with what its content chose, and only once', async () => {
  const { ref, closed } = await open(Chooser);
  document.getElementById('choose')!.click();
  ref.close('again');
  expect(closed).toEqual([{ type: 'close', data: 'chosen' }]);
  expect(document.querySelector('.popover')).toBeNull();
});

it('closes on a click beside it, without an answer', async () => {
  const { closed } = await open(Chooser);
  const backdrop = document.querySelector<HTMLElement>('.popover-backdrop')!;
  backdrop.dispatchEvent(new MouseEvent('click', { detail: 2 }));
  expect(closed).toEqual([]);
  backdrop.click();
  expect(closed).toEqual([{ type: 'backdropClick' }]);
});

it('shows harmless markup and nothing else', async () => {
  const { ref } = await open('<b>bold</b><img src="x" onerror="alert(1)"><script>alert(2)</script>');
  const { innerHTML } = document.querySelector('.popover .text')!;
  expect(innerHTML).toContain('<b>bold</b>');
  expect(innerHTML).not.toMatch(/script|onerror/);
  ref.close();
});
