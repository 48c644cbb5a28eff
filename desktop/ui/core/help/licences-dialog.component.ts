import { Component, inject, signal } from '@angular/core';
import { MatDialogRef } from '@angular/material/dialog';
import { errorToMessage } from '../../backend/index.ts';
import { loadTextFile } from '../files/file-system.ts';
import { joinPath, parentPath } from '../files/paths.ts';
import { host } from '../system/host.ts';
import { DialogFrameComponent } from '../view/dialog-frame.component.ts';

/** Packages have it beside their resources, on macOS among them. A clone has that of its pages. */
function licencesFile(): string {
  const { packaged, platform, resourcesPath } = host().boot;
  if (!packaged) return joinPath(resourcesPath, 'dist/ui/3rdpartylicenses.txt');
  return joinPath(platform === 'darwin' ? resourcesPath : parentPath(resourcesPath), 'LICENSES.txt');
}

/** The terms that hold where the maker of a build has named none. */
@Component({
  selector: 'orvik-licences-dialog',
  imports: [DialogFrameComponent],
  template: `
    <orvik-dialog-frame
      heading="Terms And Conditions"
      closeId="id-orvik-licences-clickable-close"
      (dismiss)="dialogRef.close()"
    >
      <p class="dialog-text">
        This build of Orvik has no terms of its own. It includes software by others, which comes with these licences:
      </p>
      <pre tabindex="0" aria-label="Licences">{{ text() }}</pre>
    </orvik-dialog-frame>
  `,
  styles: `
    pre {
      flex: 1;
      min-height: 120px;
      margin: 0;
      padding: var(--space-wide);
      overflow: auto;
      border-radius: var(--round-card);
      background: var(--ground);
      font: var(--type-small) / var(--line-small) var(--font-code);
      white-space: pre-wrap;
      user-select: text;
    }
  `,
})
export class LicencesDialogComponent {
  protected readonly dialogRef = inject(MatDialogRef);
  protected readonly text = signal('');

  constructor() {
    void loadTextFile(licencesFile())
      .catch((error: unknown) => errorToMessage(error))
      .then((text) => this.text.set(text.trim()));
  }
}
