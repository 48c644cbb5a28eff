import { ScrollingModule } from '@angular/cdk/scrolling';
import { Component, computed, input } from '@angular/core';
import { MatTooltip } from '@angular/material/tooltip';
import { NgIcon, provideIcons } from '@ng-icons/core';
import { featherFileMinus } from '@ng-icons/feather-icons';
import { iconoirEdit } from '@ng-icons/iconoir/regular';
import { letsAddSquareFill } from '@ng-icons/lets-icons/fill';
import { FollowSizeDirective } from '../core/index.ts';
import { FilePathComponent } from './file-path.component.ts';

/** A file that an action is about to touch. */
export interface FileLine {
  path: string;
  /** Colours the whole line. */
  effect: 'added' | 'modified' | 'deleted' | 'other';
  /** The same in words; without any there is no icon either. */
  tooltip: string;
  /** The file goes away from here, or comes from elsewhere. */
  isMove?: boolean;
  /** Behind the path, less bright. */
  revision?: string;
  /** At the end of the line, such as a size. */
  amount?: string;
}

const LINE_HEIGHT = 24;

/** What an action will do to each of its files. Of many files only those in view are drawn. */
@Component({
  selector: 'orvik-file-lines',
  imports: [FilePathComponent, FollowSizeDirective, MatTooltip, NgIcon, ScrollingModule],
  viewProviders: [provideIcons({ featherFileMinus, iconoirEdit, letsAddSquareFill })],
  template: `
    <cdk-virtual-scroll-viewport
      followSize
      class="lines"
      role="list"
      tabindex="0"
      aria-label="Files"
      [itemSize]="lineHeight"
    >
      <ng-container *cdkVirtualFor="let file of files(); let index = index; let even = even; templateCacheSize: 0">
        @let line = lineOf()(file);
        <div
          class="line {{ line.effect }}"
          role="listitem"
          [attr.id]="lineId() ? lineId() + index : null"
          [class.striped]="!even"
        >
          @if (line.tooltip) {
            <ng-icon
              class="icon small"
              role="img"
              aria-hidden="false"
              [class.moved]="line.isMove"
              [attr.aria-label]="line.tooltip"
              [matTooltip]="line.tooltip"
              [name]="icons[line.effect]"
            />
          } @else {
            <span class="icon small"></span>
          }
          <orvik-file-path [path]="line.path" [matTooltipShowDelay]="500" />
          @if (line.revision; as revision) {
            <span class="count">#{{ revision }}</span>
          }
          @if (line.amount; as amount) {
            <span class="amount">{{ amount }}</span>
          }
        </div>
      </ng-container>
    </cdk-virtual-scroll-viewport>
  `,
  host: { '[style.--wanted.px]': 'height()' },
  styles: `
    /* In a low window the list gives way, and not the buttons of its dialog. */
    :host {
      display: flex;
      flex: 0 1 var(--wanted);
      min-height: min(72px, var(--wanted));
    }
    .lines {
      flex: 1;
      min-width: 0;
      height: auto;
      border: 1px solid var(--line);
      border-radius: var(--round);
      background: var(--ground);
    }
    .line {
      display: flex;
      gap: var(--space);
      align-items: center;
      height: 24px;
      padding: 0 var(--space);
    }
    .striped {
      background: var(--stripe);
    }
    .line:hover {
      background: var(--card);
    }
    .added {
      color: var(--green);
    }
    .modified {
      color: var(--blue);
    }
    .deleted {
      color: var(--red);
    }
    .other {
      color: var(--text-quiet);
    }
    orvik-file-path {
      --text-quiet: color-mix(in srgb, currentcolor 80%, transparent);
      flex: 1;
    }
    .moved {
      color: var(--violet);
    }
    .amount {
      font-size: var(--type-small);
    }
  `,
})
export class FileLinesComponent<File> {
  readonly files = input.required<readonly File[]>();
  /** Is asked for files in view only. */
  readonly lineOf = input.required<(file: File) => FileLine>();
  /** The place of a line follows it. */
  readonly lineId = input('');
  /** The height of the list in a window that is high enough. */
  readonly maxHeight = input(256);

  protected readonly lineHeight = LINE_HEIGHT;
  protected readonly height = computed(() => Math.min(LINE_HEIGHT * (this.files().length + 1), this.maxHeight()));
  protected readonly icons = {
    added: 'letsAddSquareFill',
    modified: 'iconoirEdit',
    deleted: 'featherFileMinus',
    other: 'iconoirEdit',
  };
}
