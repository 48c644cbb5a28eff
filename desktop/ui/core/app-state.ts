import { BehaviorSubject, type Observable } from 'rxjs';

export const AppBusyState = { NOTHING: 0, LOADING: 1, COMMITING: 2 } as const;
export type AppBusyState = (typeof AppBusyState)[keyof typeof AppBusyState];

/** Where a drag inside the window began. */
export const DragSource = {
  ChangeviewFile: 'changeview-file',
  PendingClFile: 'pending-cl-file',
  ExperimentPanel: 'experiment-panel',
} as const;
export type DragSource = (typeof DragSource)[keyof typeof DragSource];

/** What a drop may do. */
export const DragAction = {
  Track: 'Track',
  CheckOut: 'CheckOut',
  MoveChangelist: 'MoveChangelist',
  CreateChangelistFromExperiment: 'CreateChangelistFromExperiment',
} as const;
export type DragAction = (typeof DragAction)[keyof typeof DragAction];

export interface DragPayload {
  origin: DragSource;
  /** Absolute paths of the file browser, or depot paths of a changelist. */
  paths: string[];
  /** The folder or changelist that the items come from. */
  sourceId: string;
  allowedActions: DragAction[];
}

const busy = new BehaviorSubject<AppBusyState>(AppBusyState.NOTHING);
const drag = new BehaviorSubject<DragPayload | null>(null);

/** Whether this window is busy, and what is being dragged inside it. */
export const AppState = {
  /** While it is anything but `NOTHING`, the window takes no clicks. */
  setAppState: (state: AppBusyState): void => busy.next(state),
  getAppState: (): AppBusyState => busy.value,
  /** Whether nobody waits for this window. */
  isFree: (): boolean => busy.value === AppBusyState.NOTHING,
  getAppStateSubject: (): Observable<AppBusyState> => busy,

  startDrag(payload: DragPayload): void {
    drag.next(payload);
  },
  endDrag(): void {
    if (drag.value) drag.next(null);
  },
  getDragPayload: (): DragPayload | null => drag.value,
  getDragPayloadSubject: (): Observable<DragPayload | null> => drag,
  getDragMode: (): boolean => drag.value !== null,

  /** The first wanted action that the drag allows. A drop where the drag began does nothing. */
  getDragMatchingAction(wanted: DragAction[], targetId?: string): DragAction | null {
    const payload = drag.value;
    if (!payload || targetId === payload.sourceId) return null;
    return wanted.find((action) => payload.allowedActions.includes(action)) ?? null;
  },
};
