export * from './provide-shelves.ts';
export * from './shelving-flow.service.ts';
