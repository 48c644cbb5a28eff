export { loadProjectView } from './load-project-view.ts';
