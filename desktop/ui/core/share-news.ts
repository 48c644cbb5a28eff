import type { Observable } from 'rxjs';

/** Tells the other windows of the program this window's news, and hears theirs, for as long as it is open. */
export function shareNews<T>(name: string, own$: Observable<T>, hear: (news: T) => void): void {
  const windows = new BroadcastChannel(`orvik-${name}`);
  own$.subscribe((news) => windows.postMessage(news));
  windows.addEventListener('message', ({ data }: MessageEvent<T>) => hear(data));
}
