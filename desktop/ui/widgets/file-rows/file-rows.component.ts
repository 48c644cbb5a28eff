import { CdkVirtualScrollViewport, ScrollingModule, VIRTUAL_SCROLLABLE } from '@angular/cdk/scrolling';
import { NgTemplateOutlet } from '@angular/common';
import { Component, computed, contentChild, input, output, signal, TemplateRef, viewChild } from '@angular/core';
import { MatTooltip } from '@angular/material/tooltip';
import { NgIcon, provideIcons } from '@ng-icons/core';
import { phosphorCircleNotch } from '@ng-icons/phosphor-icons/regular';
import { consume, FollowSizeDirective, hasPlatformModifier } from '../../core/index.ts';
import { placeAfterKey } from '../grid-steps.ts';
import { showRow } from '../scroll-into-view.ts';
import { inOneLine } from '../cut-middle.ts';
import { FileNameDirective } from '../file-name.directive.ts';
import { changeTags, type FileRow } from './file-row.ts';
import type { ListSelection } from './list-selection.ts';

/** The changed files of a card: one row each, of any number of files, with selection by mouse and keyboard. */
@Component({
  selector: 'orvik-file-rows',
  imports: [FileNameDirective, FollowSizeDirective, MatTooltip, NgIcon, NgTemplateOutlet, ScrollingModule],
  // The list scrolls by itself, and not with what surrounds it.
  providers: [{ provide: VIRTUAL_SCROLLABLE, useValue: null }],
  viewProviders: [provideIcons({ phosphorCircleNotch })],
  templateUrl: './file-rows.component.html',
  styles: `
    :host {
      display: flex;
      flex-direction: column;
    }
    /* Gives way where there is less room. */
    .file-rows {
      flex: 0 1 auto;
      min-height: 0;
    }
    .busy {
      opacity: 0.5;
      pointer-events: none;
    }
  `,
})
export class FileRowsComponent<Row extends FileRow = FileRow> {
  readonly rows = input.required<readonly Row[]>();
  readonly list = input.required<ListSelection>();
  readonly label = input.required<string>();
  readonly listId = input.required<string>();
  /** The place of a row follows it. */
  readonly rowId = input.required<string>();
  /** The same for the icon of a row, and for the sign that it is busy. */
  readonly iconId = input('');
  readonly busyId = input('');
  /** The same for the path of a row and its badge, whose names come last. */
  readonly partId = input('');
  readonly canDrag = input(false);
  readonly maxHeight = input(300);
  readonly rowHeight = input(28);
  /** Draws a row in place of its path and badge. */
  protected readonly rowContent = contentChild<TemplateRef<{ $implicit: Row }>>(TemplateRef);

  /** Somebody wants to see a file: by a plain click, or by Enter. */
  readonly show = output<Row>();
  /** Somebody asks for the menu of these files. */
  readonly menu = output<{ event: MouseEvent; rows: Row[] }>();
  readonly dragStart = output<{ event: DragEvent; row: Row }>();
  readonly dragEnd = output();

  private readonly viewport = viewChild.required(CdkVirtualScrollViewport);
  protected readonly tags = changeTags;
  protected readonly height = computed(() => Math.min(this.rowHeight() * this.rows().length, this.maxHeight()));
  /** Where the keyboard stands in the list. */
  private readonly cursor = signal('');
  protected readonly cursorIndex = computed(() => {
    const cursor = this.cursor();
    return cursor ? this.rows().findIndex(({ path }) => path === cursor) : -1;
  });

  protected readonly trackByPath = (_index: number, { path }: FileRow): string => path;
  protected readonly folderOf = ({ path }: FileRow): string => inOneLine(path.slice(0, path.lastIndexOf('/') + 1));
  protected readonly nameOf = ({ path }: FileRow): string => path.slice(path.lastIndexOf('/') + 1);

  protected click(event: MouseEvent, row: Row): void {
    event.stopPropagation();
    this.cursor.set(row.path);
    const keys = { extend: event.shiftKey, toggle: hasPlatformModifier(event) };
    if (this.list().click(row.path, keys)) this.show.emit(row);
  }

  protected onKey(event: KeyboardEvent): void {
    const at = this.cursorIndex();
    const place = event.key === 'Enter' ? at : placeAfterKey(event.key, at, this.rows().length);
    const row = this.rows()[place ?? -1];
    if (!row) return;
    event.preventDefault();
    if (event.key === 'Enter') return this.show.emit(row);
    this.cursor.set(row.path);
    this.list().click(row.path, { extend: event.shiftKey, toggle: false });
    showRow(this.viewport(), place!, this.rowHeight());
  }

  protected showMenu(event: MouseEvent, row: Row | undefined): void {
    if (!row) return;
    consume(event);
    if (row.isApart) return this.menu.emit({ event, rows: [row] });
    this.cursor.set(row.path);
    const targets = new Set(this.list().menuTargets(row.path));
    // What is no file can be selected along with files, but nothing that is done to files can be done to it.
    this.menu.emit({ event, rows: this.rows().filter(({ path, isApart }) => targets.has(path) && !isApart) });
  }
}
