import type { Provider } from '@angular/core';
import { GateDialog } from '../core/index.ts';
import { ActionGateDialog } from './dialogs/action-gate-dialog.ts';

/** The dialog in which commands ask. */
export const provideWidgets = (): Provider => ({ provide: GateDialog, useExisting: ActionGateDialog });
