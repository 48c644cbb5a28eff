import { CdkConnectedOverlay, CdkOverlayOrigin, type ConnectedPosition } from '@angular/cdk/overlay';
import {
  afterNextRender,
  Component,
  computed,
  inject,
  Injector,
  input,
  linkedSignal,
  output,
  signal,
} from '@angular/core';
import { NgIcon, provideIcons } from '@ng-icons/core';
import { phosphorCircleNotch } from '@ng-icons/phosphor-icons/regular';
import { tablerCheck, tablerMenuDeep } from '@ng-icons/tabler-icons';
import { IconButtonComponent } from './icon-button.component.ts';
import { LabelledFieldComponent } from './labelled-field.component.ts';

const below: ConnectedPosition = { originX: 'start', originY: 'bottom', overlayX: 'start', overlayY: 'top' };
const above: ConnectedPosition = { originX: 'start', originY: 'top', overlayX: 'start', overlayY: 'bottom' };

/** What an entry of the list shows besides its text. */
export interface ChoiceLook {
  /** Element id; entries are numbered without it. */
  id?: string;
  /** Markup of an icon. */
  icon?: string;
  detail?: string;
  /** Shown, but not to be taken. */
  disabled?: boolean;
}

/** Long lists are drawn as far as people have looked. */
const MORE_ENTRIES = 100;

/**
 * A field with a list of what it may hold, for the pointer and the keyboard alike. People can type something else too,
 * unless it takes nothing but the entries.
 */
@Component({
  selector: 'orvik-choice-field',
  imports: [CdkConnectedOverlay, CdkOverlayOrigin, IconButtonComponent, LabelledFieldComponent, NgIcon],
  viewProviders: [provideIcons({ phosphorCircleNotch, tablerCheck, tablerMenuDeep })],
  template: `
    <orvik-labelled-field
      [fieldId]="inputId()"
      [label]="label()"
      [help]="help()"
      [error]="error()"
      [errorId]="errorId()"
    >
      <div #box class="box" cdkOverlayOrigin #origin="cdkOverlayOrigin" (window:resize)="close()">
        @if (isBusy() && !value()) {
          <ng-icon class="icon small before spinner" name="phosphorCircleNotch" />
        } @else if (icon() && value()) {
          <ng-icon class="icon small before" [svg]="icon()" />
        }
        <input
          #field
          class="field"
          role="combobox"
          aria-haspopup="listbox"
          autocomplete="off"
          autocapitalize="off"
          spellcheck="false"
          [id]="inputId()"
          [attr.name]="fieldName()"
          [class.sensitive-data]="!onlyOptions()"
          [class.with-button]="hasButton()"
          [class.with-icon]="icon() || isBusy()"
          [readOnly]="onlyOptions()"
          [value]="value()"
          [attr.aria-expanded]="isShown()"
          [attr.aria-controls]="isShown() ? listId() : null"
          [attr.aria-activedescendant]="isShown() && active() >= 0 ? optionId(active()) : null"
          [attr.aria-description]="help() || null"
          [attr.aria-invalid]="!!error()"
          [attr.aria-describedby]="error() ? errorId() : null"
          (focus)="onlyOptions() || field.select()"
          (click)="onlyOptions() && open()"
          (input)="type(field.value)"
          (keydown)="keydown($event)"
        />
        @if (hasButton()) {
          <button
            tabindex="-1"
            icon="tablerMenuDeep"
            [id]="idStem() + '-dropdown'"
            [iconButton]="listLabel()"
            [disabled]="!options().length && !emptyText()"
            (mousedown)="$event.preventDefault()"
            (click)="isOpen() ? leave() : openFor(field)"
          ></button>
        }
      </div>
    </orvik-labelled-field>
    <ng-template
      cdkConnectedOverlay
      [cdkConnectedOverlayOrigin]="origin"
      [cdkConnectedOverlayOpen]="isShown()"
      [cdkConnectedOverlayPositions]="opensAbove() ? [above, below] : [below, above]"
      [cdkConnectedOverlayWidth]="box.offsetWidth"
      [cdkConnectedOverlayDisableClose]="true"
      (overlayOutsideClick)="box.contains($any($event.target)) || close()"
      (attach)="scrollToActive()"
    >
      <div
        class="menu"
        role="listbox"
        [class.sensitive-data]="!onlyOptions()"
        [id]="listId()"
        [attr.aria-label]="listLabel()"
        [style.max-height]="height()"
        (scroll)="drawMore($event)"
      >
        @for (option of drawn(); track option; let index = $index) {
          @let look = lookOf()(option);
          <div
            class="menu-item"
            role="option"
            [id]="optionId(index)"
            [class.active]="index === active()"
            [class.disabled]="look?.disabled"
            [attr.aria-disabled]="look?.disabled || null"
            [attr.aria-selected]="option === value()"
            (mousedown)="$event.preventDefault()"
            (pointerenter)="active.set(index)"
            (click)="pick($event, index)"
          >
            @if (onlyOptions() && option === value()) {
              <ng-icon name="tablerCheck" size="14px" />
            }
            @if (look?.icon; as icon) {
              <ng-icon class="icon small" [svg]="icon" />
            }
            <span class="menu-label cut">{{ option }}</span>
            @if (look?.detail; as detail) {
              <span class="detail cut">{{ detail }}</span>
            }
          </div>
        } @empty {
          <p class="none" [id]="emptyId()">{{ emptyText() }}</p>
        }
      </div>
    </ng-template>
  `,
  styles: `
    :host {
      display: block;
    }
    .box {
      position: relative;
    }
    .with-button {
      padding-inline-end: 32px;
    }
    .before {
      position: absolute;
      inset: 7px auto auto 8px;
      color: var(--text-quiet);
      pointer-events: none;
    }
    .with-icon {
      padding-inline-start: 28px;
    }
    .field:read-only {
      cursor: pointer;
    }
    .box > button {
      position: absolute;
      inset: 2px 2px auto auto;
    }
    .menu {
      width: 100%;
      min-width: 0;
      max-height: min(320px, 50vh);
      margin-block: var(--space-tight);
    }
    /* Where one entry is always chosen, the list has room for its mark. */
    .menu.sensitive-data > .menu-item {
      display: flex;
      gap: var(--space);
    }
    .menu-item > .icon,
    .detail {
      color: var(--text-quiet);
    }
    .active > :is(.icon, .detail) {
      color: inherit;
    }
    .detail {
      flex: 1;
      min-width: 0;
    }
    .disabled {
      background: none;
      opacity: 0.6;
      cursor: not-allowed;
    }
    .none {
      margin: 0;
      padding: 5px var(--space);
      color: var(--text-quiet);
    }
  `,
})
export class ChoiceFieldComponent {
  private readonly injector = inject(Injector);

  /** What the ids of the field, the button, the list and the entries begin with. */
  readonly idStem = input.required<string>();
  /** Element id of the field itself, when it doesn't follow from the others. */
  readonly fieldId = input('');
  readonly label = input.required<string>();
  /** Stands beside the label as a tooltip, and is what a screen reader says besides it. */
  readonly help = input('');
  readonly fieldName = input<string>();
  readonly listLabel = input.required<string>();
  readonly hasButton = input(true);
  readonly opensAbove = input(false);
  /** Takes nothing but the entries; one of them is always chosen. */
  readonly onlyOptions = input(false);
  readonly value = input.required<string>();
  readonly options = input.required<readonly string[]>();
  /** What is wrong with the value; empty while it will do. */
  readonly error = input('');
  readonly errorId = input('');
  /** Markup of an icon before the text. */
  readonly icon = input('');
  /** The entries are being fetched. */
  readonly isBusy = input(false);
  readonly lookOf = input<(option: string) => ChoiceLook | undefined>(() => undefined);
  /** Stands in the list when it has no entry; without it such a list stays closed. */
  readonly emptyText = input('');
  readonly emptyId = input('');
  /** How high the list may become. */
  readonly height = input<string>();
  readonly typed = output<string>();
  readonly picked = output<string>();
  /** The list opens. */
  readonly opened = output();
  /** The Enter key was pressed, and not for an entry of the list. */
  readonly entered = output();

  protected readonly above = above;
  protected readonly below = below;
  protected readonly inputId = computed(() => this.fieldId() || `${this.idStem()}-input`);
  protected readonly isOpen = signal(false);
  /** An open list that has nothing to say isn't there for people. */
  readonly isShown = computed(
    () => this.isOpen() && (this.options().length > 0 || (this.emptyText() !== '' && !this.isBusy())),
  );
  protected readonly listId = computed(() => `${this.idStem()}-list`);
  /** Position of the entry that the keyboard or the pointer has reached; -1 for none. */
  protected readonly active = linkedSignal({
    source: this.isShown,
    computation: () => (this.onlyOptions() ? this.options().indexOf(this.value()) : -1),
  });

  /** What had the keyboard when the pointer opened the list. */
  private cameFrom: HTMLElement | null = null;
  private readonly drawnCount = linkedSignal({ source: this.options, computation: () => MORE_ENTRIES });
  protected readonly drawn = computed(() => this.options().slice(0, this.drawnCount()));

  protected open(): void {
    this.isOpen.set(true);
    this.opened.emit();
  }

  /** The keys are for the list as long as it is open. */
  protected openFor(field: HTMLInputElement): void {
    this.cameFrom = document.activeElement as HTMLElement | null;
    field.focus();
    this.open();
  }

  protected close(): void {
    this.isOpen.set(false);
    this.cameFrom = null;
  }

  /** Whoever came with the pointer types on where they were. */
  protected leave(): void {
    this.cameFrom?.focus();
    this.close();
  }

  protected type(text: string): void {
    this.active.set(-1);
    this.typed.emit(text);
    this.isOpen.set(true);
  }

  protected optionId(index: number): string {
    return this.lookOf()(this.options()[index]!)?.id ?? `${this.idStem()}-option-${index}`;
  }

  protected drawMore({ target }: Event): void {
    const { scrollTop, clientHeight, scrollHeight } = target as HTMLElement;
    if (scrollTop + 2 * clientHeight > scrollHeight) this.drawnCount.update((count) => count + MORE_ENTRIES);
  }

  protected pick(event: Event, index: number): void {
    event.stopPropagation();
    const option = this.options()[index]!;
    if (this.lookOf()(option)?.disabled) return;
    this.picked.emit(option);
    this.leave();
  }

  protected keydown(event: KeyboardEvent): void {
    if (event.key === 'Tab') return this.close();
    if (!(this.isShown() ? this.keydownOpen(event) : this.keydownClosed(event.key))) return;
    event.preventDefault();
    event.stopPropagation();
  }

  private keydownClosed(key: string): boolean {
    if (key === 'Enter') this.enter();
    else if (key === 'ArrowDown' || (this.onlyOptions() && (key === 'ArrowUp' || key === ' '))) this.open();
    else return false;
    return true;
  }

  private keydownOpen(event: KeyboardEvent): boolean {
    const { key } = event;
    const last = this.options().length - 1;
    if (key === 'Escape') this.leave();
    else if (key === 'ArrowDown') this.moveTo(Math.min(this.active() + 1, last));
    else if (key === 'ArrowUp') this.moveTo(Math.max(this.active() - 1, 0));
    else if (key === 'Enter' && this.active() < 0) this.enter();
    else if (key === 'Enter' || (this.onlyOptions() && key === ' ')) this.pick(event, this.active());
    else if (!this.onlyOptions()) return false;
    else if (key === 'Home') this.moveTo(0);
    else if (key === 'End') this.moveTo(last);
    else if (key.length === 1) this.moveTo(this.nextBeginningWith(key));
    else return false;
    return true;
  }

  private enter(): void {
    this.close();
    this.entered.emit();
  }

  private nextBeginningWith(letter: string): number {
    const from = this.active() + 1;
    const inOrder = [...this.options().slice(from), ...this.options().slice(0, from)];
    const found = inOrder.find((option) => option.toLowerCase().startsWith(letter.toLowerCase()));
    return found === undefined ? this.active() : this.options().indexOf(found);
  }

  private moveTo(index: number): void {
    if (index < 0) return;
    this.active.set(index);
    this.drawnCount.update((count) => Math.max(count, index + MORE_ENTRIES));
    afterNextRender(() => this.scrollToActive(), { injector: this.injector });
  }

  protected scrollToActive(): void {
    if (this.active() >= 0) document.getElementById(this.optionId(this.active()))?.scrollIntoView({ block: 'nearest' });
  }
}
