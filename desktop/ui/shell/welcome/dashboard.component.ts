import { AsyncPipe } from '@angular/common';
import { Component, inject, input } from '@angular/core';
import { toSignal } from '@angular/core/rxjs-interop';
import { MatTooltip } from '@angular/material/tooltip';
import { NgIcon, provideIcons } from '@ng-icons/core';
import { tablerFolderPlus } from '@ng-icons/tabler-icons';
import { DiskNavigationService, toNativePath } from '../../core/index.ts';
import { CreateWorkspaceFlow } from '../../widgets/index.ts';
import { WorkspacesService, trimWorkspaceName, type RecentWorkspace } from '../workspaces.service.ts';

/** Where a window without a folder begins: the workspaces that were opened before, and the way to a new one. */
@Component({
  selector: 'orvik-dashboard',
  imports: [AsyncPipe, MatTooltip, NgIcon],
  viewProviders: [provideIcons({ tablerFolderPlus })],
  templateUrl: './dashboard.component.html',
  styleUrl: './dashboard.component.css',
})
export class DashboardComponent {
  private readonly diskNavigationService = inject(DiskNavigationService);
  private readonly createWorkspaceFlow = inject(CreateWorkspaceFlow);

  /** Set when the welcome screen leads here: "Create..." is the next step then, and says so. */
  readonly blinkExamples = input<string>();

  protected readonly workspaces = toSignal(inject(WorkspacesService).workspaces$, { initialValue: [] });
  protected readonly trimWorkspaceName = trimWorkspaceName;
  protected readonly toNativePath = toNativePath;

  protected createWorkspace(): void {
    void this.createWorkspaceFlow.createWorkspaceAction();
  }

  protected open({ workdir }: RecentWorkspace): void {
    void this.diskNavigationService.navigateToDirUIFlow(workdir);
  }
}
