export * from './chat/chat-enabled.ts';
export * from './chat/chat-panel-state.service.ts';
export * from './chat/chat-place.component.ts';
export * from './chat/recent-workspaces.ts';
export * from './provide-ai.ts';
