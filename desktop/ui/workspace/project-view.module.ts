import { Component, NgModule } from '@angular/core';
import { RouterModule } from '@angular/router';

@Component({ selector: 'orvik-project-view', template: `<p class="empty">This screen is on its way.</p>` })
export class ProjectViewComponent {}

@NgModule({ imports: [RouterModule.forChild([{ path: '', component: ProjectViewComponent }])] })
export class ProjectViewModule {}
