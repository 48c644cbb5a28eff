// The wire schema that client and back end share: a class for every message, and the numbers of every enumeration.
export * from './protoapi.ts';
export { readInParts } from './read-in-parts.ts';
export { type RecordType, Writer } from './wire.ts';
