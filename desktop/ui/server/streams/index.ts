export { provideStreams } from './provide-streams.ts';
