/** The working screen, loaded when the window first shows it; what other areas use of this one is there from the start. */
export const loadProjectView = () => import('./project-view.module.ts').then((module) => module.ProjectViewModule);
