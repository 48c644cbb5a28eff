export * from './system/host.ts';
