import { Component, inject } from '@angular/core';
import { CHAT_FLAG, FeatureFlagsService } from '../../core/index.ts';
import { ChatPanelComponent } from './chat-panel.component.ts';

/** Where a window has its chat. The panel is loaded once the chat is on. */
@Component({
  selector: 'chat-place',
  imports: [ChatPanelComponent],
  template: `
    @if (isEnabled()) {
      @defer (on immediate) {
        <claude-chat-panel />
      }
    }
  `,
})
export class ChatPlaceComponent {
  protected readonly isEnabled = inject(FeatureFlagsService).follow(CHAT_FLAG);
}
