import { NgModule } from '@angular/core';
import { RouterModule } from '@angular/router';
import { FolderChanges } from '../widgets/index.ts';
import { FileWatcherService } from './file-watcher.service.ts';
import { ProjectViewComponent } from './projectview.component.ts';

@NgModule({
  imports: [RouterModule.forChild([{ path: '', component: ProjectViewComponent }])],
  exports: [RouterModule],
})
export class ProjectViewRoutingModule {}

@NgModule({
  imports: [ProjectViewComponent, ProjectViewRoutingModule],
  providers: [{ provide: FolderChanges, useExisting: FileWatcherService }],
})
export class ProjectViewModule {}
