export * from './project-view.module.ts';
