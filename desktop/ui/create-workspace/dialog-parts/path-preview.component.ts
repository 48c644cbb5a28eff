import { Component, computed, inject, input, model } from '@angular/core';
import { provideIcons } from '@ng-icons/core';
import { octFileDirectoryFill } from '@ng-icons/octicons';
import { IconButtonComponent, tidyPath, OpenDialogService, sep, toNativePath } from '../../core/index.ts';

/** Shows where a workspace will be, and lets people choose another place. */
@Component({
  selector: 'orvik-workspace-path-preview',
  imports: [IconButtonComponent],
  viewProviders: [provideIcons({ octFileDirectoryFill })],
  template: `
    <span class="label">Workspace Path</span>
    <div class="with-action">
      <p class="sensitive-data" [class.dimmed]="isDimmed()">
        <span>{{ text() ?? parent() }}</span>
        @if (name()) {
          <strong><em>{{ name() }}</em></strong>
        }
      </p>
      @if (!isFixed()) {
        <button
          iconButton="Choose workspace directory"
          icon="octFileDirectoryFill"
          [id]="'id-orvik-' + dialog() + '-clickable-choose-directory'"
          (click)="openDirectoryDialog($event)"
        ></button>
      }
    </div>
  `,
  styleUrl: './with-action.css',
  styles: `
    p {
      flex: 1;
      min-width: 0;
      margin: 0;
      padding-block: 5px;
      color: var(--text-quiet);
      overflow-wrap: anywhere;
      user-select: text;
    }
    strong {
      color: var(--text);
    }
    .dimmed {
      opacity: 0.5;
    }
  `,
})
export class PathPreviewComponent {
  private readonly openDialogService = inject(OpenDialogService);

  /** The dialog's own part of its element ids. */
  readonly dialog = input.required<string>();
  readonly folder = model.required<string>();
  /** The last part of the path, when it is the workspace's name. */
  readonly name = input('');
  /** Stands there in place of the path. */
  readonly text = input<string>();
  readonly isDimmed = input.required<boolean>();
  readonly isFixed = input.required<boolean>();

  protected readonly parent = computed(() => {
    const folder = toNativePath(this.folder());
    return folder.endsWith(sep()) ? folder : folder + sep();
  });

  protected async openDirectoryDialog(event: Event): Promise<void> {
    event.stopPropagation();
    const chosen = await this.openDialogService.showBlockingOpenDialog({
      title: 'Select Workspace Directory',
      properties: ['openDirectory', 'createDirectory'],
      defaultPath: this.folder(),
    });
    if (chosen?.[0]) this.folder.set(tidyPath(chosen[0]));
  }
}
