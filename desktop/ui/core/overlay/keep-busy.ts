import { AppBusyState, AppState } from '../app-state.ts';
import type { LoadingOverlayService } from './loading-overlay.service.ts';

/** Lets nobody click anything, under an overlay with the title, until the work has ended in one way or another. */
export async function keepBusy<T>(
  overlay: Pick<LoadingOverlayService, 'cover'>,
  title: string,
  work: () => Promise<T>,
): Promise<T> {
  AppState.setAppState(AppBusyState.COMMITING);
  try {
    return await overlay.cover(title, work);
  } finally {
    AppState.setAppState(AppBusyState.NOTHING);
  }
}
