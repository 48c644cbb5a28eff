import { inject, Injectable } from '@angular/core';
import { FlowSteps } from '../../core/index.ts';
import { ChatService } from './chat.service.ts';

/** What the panel of the chat does for people. */
@Injectable({ providedIn: 'root' })
export class ChatUIFlowService {
  private readonly steps = inject(FlowSteps);
  private readonly claudeChatService = inject(ChatService);

  async sendMessage(text: string): Promise<void> {
    const message = text.trim();
    if (message) await this.steps.attempt(() => this.claudeChatService.sendMessage(message));
  }

  stopAnswer(): void {
    this.claudeChatService.stopAnswer();
  }

  clearConversation(): void {
    this.claudeChatService.clearConversation();
  }
}
