import { NgComponentOutlet } from '@angular/common';
import { Component, computed, inject } from '@angular/core';
import { WorkspaceView, basename } from '../core/index.ts';
import { ChangeViewComponent } from './file-browser/changeview.component.ts';
import { FilePreviewCover } from './file-preview-cover.ts';
import { ProjectViewState } from './projectview-state.ts';
import { ProjectViewToolbarComponent } from './projectview-toolbar.component.ts';
import { CommitViewManagedComponent } from './timeline/commitview-managed.component.ts';
import { WorkspaceConnection } from './workspace-connection.ts';

/** The main working screen: the files of the current folder, beside the timeline when they belong to a workspace. */
@Component({
  selector: 'projectview',
  imports: [ChangeViewComponent, CommitViewManagedComponent, NgComponentOutlet, ProjectViewToolbarComponent],
  providers: [FilePreviewCover, WorkspaceConnection, ProjectViewState],
  templateUrl: './projectview.component.html',
  styleUrl: './projectview.component.css',
})
export class ProjectViewComponent {
  protected readonly state = inject(ProjectViewState);
  protected readonly filePreview = inject(FilePreviewCover).component;
  protected readonly folderName = computed(() => basename(this.state.activeNav().absPath) || '/');
  protected readonly inWorkspace = computed(() => this.state.activeNav().isInWorkspace);
  protected readonly showsFiles = computed(
    () => !this.inWorkspace() || this.state.view() === WorkspaceView.LocalVersions,
  );
}
