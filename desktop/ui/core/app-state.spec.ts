import { AppState, DragAction, DragSource } from './app-state.ts';

const { Track, CheckOut, MoveChangelist } = DragAction;

it('lets a drop do the first thing that both sides want, but never where the drag began', () => {
  const seen: boolean[] = [];
  const listening = AppState.getDragPayloadSubject().subscribe((payload) => seen.push(payload !== null));
  const drag = { origin: DragSource.PendingClFile, paths: ['//a'], sourceId: '12', allowedActions: [MoveChangelist] };
  AppState.startDrag(drag);
  expect(AppState.getDragMatchingAction([CheckOut, MoveChangelist], '12')).toBeNull();
  expect(AppState.getDragMatchingAction([CheckOut, MoveChangelist], '13')).toBe(MoveChangelist);
  AppState.startDrag({ ...drag, allowedActions: [Track, CheckOut] });
  expect(AppState.getDragMatchingAction([CheckOut, MoveChangelist])).toBe(CheckOut);
  expect(AppState.getDragMatchingAction([MoveChangelist])).toBeNull();
  AppState.endDrag();
  AppState.endDrag();
  expect(AppState.getDragMatchingAction([CheckOut])).toBeNull();
  expect(seen).toEqual([false, true, true, false]);
  listening.unsubscribe();
});
