export { provideSubmitted } from './provide-submitted.ts';
