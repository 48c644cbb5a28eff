import { Component, input } from '@angular/core';
import { NgIcon, provideIcons } from '@ng-icons/core';
import { tablerCircleCheck } from '@ng-icons/tabler-icons';
import { NoticeComponent } from '../../connection/index.ts';
import type { Resolving } from './resolving.ts';

/** What a conflict dialog has to say about the last click. */
@Component({
  selector: 'orvik-resolve-messages',
  imports: [NgIcon, NoticeComponent],
  viewProviders: [provideIcons({ tablerCircleCheck })],
  template: `
    @if (resolving().info(); as text) {
      <orvik-notice [id]="ids().info">{{ text }}</orvik-notice>
    }
    @if (resolving().success(); as text) {
      <p class="success" role="alert" [id]="ids().success">
        <ng-icon class="icon" name="tablerCircleCheck" />
        {{ text }}
      </p>
    }
    @if (resolving().error(); as text) {
      <orvik-notice [id]="ids().error" [isError]="true">{{ text }}</orvik-notice>
    }
  `,
  styles: `
    :host {
      display: contents;
    }
    .success {
      display: flex;
      gap: var(--space);
      align-items: center;
      padding: var(--space) var(--space-wide);
      border-radius: var(--round-card);
      background: var(--green-deep);
    }
    .success > .icon {
      color: var(--green);
    }
  `,
})
export class ResolveMessagesComponent {
  readonly resolving = input.required<Resolving>();
  readonly ids = input.required<Record<'info' | 'success' | 'error', string>>();
}
