import { Component } from '@angular/core';
import { injectChatEnabled } from './chat-enabled.ts';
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
  protected readonly isEnabled = injectChatEnabled();
}
