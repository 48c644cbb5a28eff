export { ChatPanelStateService } from './chat/chat-panel-state.service.ts';
export { ChatPlaceComponent } from './chat/chat-place.component.ts';
export { RecentWorkspaces } from './chat/recent-workspaces.ts';
export { provideAi } from './provide-ai.ts';
