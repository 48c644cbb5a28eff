export * from './dialogs/charset-modal.ts';
export * from './dialogs/generic-modal.ts';
export * from './dialogs/include-modal.ts';
