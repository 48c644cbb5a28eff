import { Component, computed, inject, signal } from '@angular/core';
import { MAT_DIALOG_DATA, type MatDialog, MatDialogRef } from '@angular/material/dialog';
import { NgIcon, provideIcons } from '@ng-icons/core';
import { tablerExternalLink } from '@ng-icons/tabler-icons';
import { canonicalPath, openDialog, OutsideLinks, OutsidePageDirective } from '../../core/index.ts';
import {
  CLIENT_AT_LOCATION,
  ILLEGAL_NAME,
  MISSING_PARENT_DIR,
  validateWorkspaceName,
} from '../create-workspace-validation.ts';
import { ClientNoticeComponent } from '../dialog-parts/client-notice.component.ts';
import { CreationFrameComponent } from '../dialog-parts/creation-frame.component.ts';
import type { DialogProblem } from '../dialog-parts/error-banner.component.ts';
import { PlaceFieldsComponent } from '../dialog-parts/place-fields.component.ts';
import { WorkspacePlace } from '../workspace-place.ts';

export interface LocalWorkspaceDialogData {
  /** The folder on which the creation was started. */
  workdir?: string;
  /** That folder has no local store yet. */
  isNewOrvikWorkspace: boolean;
  /** The roots of all known client workspaces, as `canonicalPath` gives them. */
  clientRoots: readonly string[];
  /** Where new workspaces go unless the person wants them elsewhere. */
  parentDirDefault: string;
}

export const LocalWorkspaceResultKind = { Create: 'create', Back: 'back' } as const;
export type LocalWorkspaceResultKind = (typeof LocalWorkspaceResultKind)[keyof typeof LocalWorkspaceResultKind];

export interface LocalWorkspaceDialogResult {
  kind: LocalWorkspaceResultKind;
  name: string;
  parentDir: string;
  /** The workspace gets a folder of its own name in `parentDir`, instead of `parentDir` itself. */
  includeNameInPath: boolean;
}

/** Asks for name and folder of a workspace without a server. */
@Component({
  selector: 'app-local-workspace-dialog',
  imports: [ClientNoticeComponent, CreationFrameComponent, NgIcon, OutsidePageDirective, PlaceFieldsComponent],
  viewProviders: [provideIcons({ tablerExternalLink })],
  templateUrl: './local-workspace-dialog.component.html',
  styles: `
    .get-a-server {
      display: inline-flex;
      gap: var(--space-tight);
      align-items: center;
      align-self: start;
    }
  `,
})
export class LocalWorkspaceDialogComponent {
  protected readonly data = inject<LocalWorkspaceDialogData>(MAT_DIALOG_DATA);
  private readonly dialogRef = inject<MatDialogRef<unknown, LocalWorkspaceDialogResult>>(MatDialogRef);
  private readonly links = inject(OutsideLinks);

  protected readonly place = new WorkspacePlace({
    folder: this.data.workdir ?? this.data.parentDirDefault,
    includeName: this.data.workdir === undefined,
  });
  protected readonly problem = signal<DialogProblem | undefined>(undefined);

  protected readonly hasClientAtLocation = computed(() =>
    this.data.clientRoots.includes(canonicalPath(this.place.target())),
  );
  protected readonly isFixed = computed(() => !this.data.isNewOrvikWorkspace || this.hasClientAtLocation());

  protected getCreateButtonLabel(): string {
    if (!this.data.isNewOrvikWorkspace) return 'Workspace Exists';
    return this.hasClientAtLocation() ? 'Initialize' : 'Create Workspace';
  }

  protected onCreate(): void {
    const [name, parentDir, includeNameInPath] = [
      this.place.trimmedName(),
      this.place.folder(),
      this.place.includeName(),
    ];
    const message =
      validateWorkspaceName(name, parentDir, includeNameInPath)?.message ??
      (parentDir ? undefined : MISSING_PARENT_DIR) ??
      (this.hasClientAtLocation() ? CLIENT_AT_LOCATION : undefined);
    this.problem.set(message === undefined ? undefined : { message, isAboutNames: message === ILLEGAL_NAME });
    if (message === undefined)
      this.dialogRef.close({ kind: LocalWorkspaceResultKind.Create, name, parentDir, includeNameInPath });
  }

  protected goBack(): void {
    const includeNameInPath = this.place.includeName();
    this.dialogRef.close({ kind: LocalWorkspaceResultKind.Back, name: '', parentDir: '', includeNameInPath });
  }

  protected onGetAServer(): void {
    this.links.openXQServerPricing();
  }
}

/** Resolves with nothing when the dialog was dismissed. */
export function openLocalWorkspaceDialog(
  dialog: MatDialog,
  data: LocalWorkspaceDialogData,
): Promise<LocalWorkspaceDialogResult | undefined> {
  // The keyboard starts at the name, or at the next step when the name stands.
  const [name, create] = ['workspace-name:enabled', 'create button'].map(
    (part) => `#id-orvik-createlocal-clickable-${part}`,
  );
  return openDialog(dialog, LocalWorkspaceDialogComponent, data, { autoFocus: `${name}, ${create}` });
}
