import { inject, type Signal } from '@angular/core';
import { toSignal } from '@angular/core/rxjs-interop';
import { filter, map } from 'rxjs';
import { CHAT_FLAG, FeatureFlagsService } from '../../core/index.ts';

/** Whether this window has a chat, now and after each change. */
export function injectChatEnabled(): Signal<boolean> {
  const featureFlagsService = inject(FeatureFlagsService);
  const changes = featureFlagsService.onToggleFeatureFlag$.pipe(
    filter(({ name }) => name === CHAT_FLAG),
    map(({ active }) => active),
  );
  return toSignal(changes, { initialValue: featureFlagsService.isChatEnabled() });
}
