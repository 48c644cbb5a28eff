import { Subject } from 'rxjs';
import { AppBusyState, AppState } from '../core/index.ts';
import { onceFree } from './once-free.ts';

const { COMMITING, NOTHING } = AppBusyState;
const turn = () => new Promise((resolve) => setTimeout(resolve));

afterEach(() => AppState.setAppState(NOTHING));

it('passes news on at once, but keeps the last of them from a flow until all its steps are done', async () => {
  const news = new Subject<string>();
  const heard: string[] = [];
  news.pipe(onceFree()).subscribe((each) => heard.push(each));
  news.next('free');
  expect(heard).toEqual(['free']);

  AppState.setAppState(COMMITING);
  news.next('scanned');
  await turn();
  AppState.setAppState(NOTHING);
  await Promise.resolve();
  AppState.setAppState(COMMITING);
  await turn();
  news.next('staged');
  await turn();
  expect(heard).toEqual(['free']);

  AppState.setAppState(NOTHING);
  await turn();
  expect(heard).toEqual(['free', 'staged']);
});
