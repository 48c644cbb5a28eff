export * from './xq-env.service.ts';
