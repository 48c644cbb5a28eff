export * from './preview.service.ts';
