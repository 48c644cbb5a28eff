export { provideSubmit } from './provide-submit.ts';
