export * from './protoapi.ts';
