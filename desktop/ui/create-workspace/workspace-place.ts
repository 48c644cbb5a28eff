import { computed, linkedSignal, signal } from '@angular/core';
import { basename, joinPath } from '../core/index.ts';
import { maxWorkspaceNameLengthFor } from './create-workspace-validation.ts';
import { generateWorkspaceName } from './workspace-name.ts';

/** Where a workspace will be and what it will be called, while a dialog is open. */
export class WorkspacePlace {
  private readonly invented = generateWorkspaceName();
  /** Whoever began with a folder has a name already, also for a workspace inside it. */
  private readonly isAboutFolder: boolean;
  /** That of the folder that becomes the workspace, or was to. */
  private readonly folderName = linkedSignal<string, string>({
    source: () => (this.includeName() ? '' : basename(this.folder())),
    computation: (name, previous) => name || (previous?.value ?? ''),
  });
  private readonly given = signal<string | undefined>(undefined);

  /** The folder above the workspace's own when the name is part of the path, else the workspace's own. */
  readonly folder = signal('');
  readonly includeName = signal(true);
  /** An invented name gives way to that of a folder that becomes the workspace itself. */
  readonly name = computed(
    () => this.given() ?? (((this.isAboutFolder || !this.includeName()) && this.folderName()) || this.invented),
  );
  readonly trimmedName = computed(() => this.name().trim());
  readonly maxNameLength = computed(() => maxWorkspaceNameLengthFor(this.folder(), this.includeName()));
  /** The folder that becomes the workspace. */
  readonly target = computed(() => (this.includeName() ? joinPath(this.folder(), this.trimmedName()) : this.folder()));

  private readonly withoutBlanks: boolean;

  constructor(place: { folder: string; name?: string; includeName?: boolean; withoutBlanks?: boolean }) {
    this.isAboutFolder = place.includeName === false;
    this.folder.set(place.folder);
    this.given.set(place.name);
    this.includeName.set(place.includeName ?? true);
    this.withoutBlanks = place.withoutBlanks ?? false;
  }

  rename(name: string): void {
    this.given.set(this.withoutBlanks ? name.replaceAll(' ', '_') : name);
  }
}
