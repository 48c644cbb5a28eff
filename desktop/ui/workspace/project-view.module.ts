import { NgModule } from '@angular/core';
import { RouterModule } from '@angular/router';
import { ProjectViewComponent } from './projectview.component.ts';

@NgModule({
  imports: [RouterModule.forChild([{ path: '', component: ProjectViewComponent }])],
  exports: [RouterModule],
})
export class ProjectViewRoutingModule {}

@NgModule({ imports: [ProjectViewComponent, ProjectViewRoutingModule] })
export class ProjectViewModule {}
