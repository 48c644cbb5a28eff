import type { Provider } from '@angular/core';
import { provideCommandContributor } from '../../core/index.ts';
import { StreamsUIFlowService } from './streams-flow.service.ts';

/** Streams, their flows and their view of a workspace. */
export const provideStreams = (): Provider => [provideCommandContributor(StreamsUIFlowService)];
