import type { Provider } from '@angular/core';
import { provideCommandContributor, provideStateContributor } from '../core/index.ts';
import { provideItemMenuEntries } from '../widgets/index.ts';
import { DiffUIFlowService } from './diff/diff-flow.service.ts';
import { diffMenuEntries } from './diff/diff-menu.ts';
import { DiffState } from './diff/diff-state.ts';
import { previewMenuEntries } from './preview/preview-menu.ts';

/** Comparing files and showing them large: the commands, what they show, and the entries of menus. */
export const provideCompare = (): Provider => [
  provideCommandContributor(DiffUIFlowService),
  provideStateContributor(DiffState),
  provideItemMenuEntries('diff', diffMenuEntries),
  provideItemMenuEntries('preview', previewMenuEntries),
];
