import { CdkConnectedOverlay, CdkOverlayOrigin, type ConnectedPosition } from '@angular/cdk/overlay';
import { Component, computed, input, linkedSignal, output } from '@angular/core';
import { NgIcon, provideIcons } from '@ng-icons/core';
import { tablerCheck, tablerMenuDeep } from '@ng-icons/tabler-icons';
import { IconButtonComponent } from './icon-button.component.ts';

const below: ConnectedPosition = { originX: 'start', originY: 'bottom', overlayX: 'start', overlayY: 'top' };
const above: ConnectedPosition = { originX: 'start', originY: 'top', overlayX: 'start', overlayY: 'bottom' };

/**
 * A field with a list of what it may hold, for the pointer and the keyboard alike. People can type something else too,
 * unless it takes nothing but the entries. Its holder decides when the list is open.
 */
@Component({
  selector: 'orvik-choice-field',
  imports: [CdkConnectedOverlay, CdkOverlayOrigin, IconButtonComponent, NgIcon],
  viewProviders: [provideIcons({ tablerCheck, tablerMenuDeep })],
  template: `
    <div class="box" cdkOverlayOrigin #origin="cdkOverlayOrigin" #box>
      <input
        #field
        class="field"
        role="combobox"
        aria-haspopup="listbox"
        autocomplete="off"
        autocapitalize="off"
        spellcheck="false"
        [id]="fieldId()"
        [attr.name]="fieldName()"
        [class.sensitive-data]="!onlyOptions()"
        [class.with-button]="hasButton()"
        [readOnly]="onlyOptions()"
        [value]="value()"
        [attr.aria-expanded]="isShown()"
        [attr.aria-controls]="isShown() ? listId() : null"
        [attr.aria-activedescendant]="isShown() && active() >= 0 ? optionId(active()) : null"
        [attr.aria-description]="help() || null"
        [attr.aria-invalid]="!!errorId()"
        [attr.aria-describedby]="errorId() || null"
        (focus)="onlyOptions() || field.select()"
        (click)="onlyOptions() && opened.emit()"
        (input)="active.set(-1); typed.emit(field.value)"
        (keydown)="keydown($event)"
      />
      @if (hasButton()) {
        <button
          tabindex="-1"
          icon="tablerMenuDeep"
          [id]="idStem() + '-dropdown'"
          [iconButton]="listLabel()"
          [disabled]="!options().length"
          (mousedown)="$event.preventDefault()"
          (click)="opened.emit()"
        ></button>
      }
    </div>
    <ng-template
      cdkConnectedOverlay
      [cdkConnectedOverlayOrigin]="origin"
      [cdkConnectedOverlayOpen]="isShown()"
      [cdkConnectedOverlayPositions]="opensAbove() ? [above, below] : [below, above]"
      [cdkConnectedOverlayWidth]="box.offsetWidth"
      [cdkConnectedOverlayDisableClose]="true"
      (overlayOutsideClick)="box.contains($any($event.target)) || closed.emit()"
      (attach)="scrollToActive()"
    >
      <div
        class="menu"
        role="listbox"
        [class.sensitive-data]="!onlyOptions()"
        [id]="listId()"
        [attr.aria-label]="listLabel()"
      >
        @for (option of options(); track option; let index = $index) {
          <div
            class="menu-item"
            role="option"
            [id]="optionId(index)"
            [class.active]="index === active()"
            [attr.aria-selected]="option === value()"
            (mousedown)="$event.preventDefault()"
            (pointerenter)="active.set(index)"
            (click)="pick($event, index)"
          >
            @if (onlyOptions() && option === value()) {
              <ng-icon name="tablerCheck" size="14px" />
            }
            <span class="menu-label cut">{{ option }}</span>
          </div>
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
      grid-template-columns: 1fr;
    }
    .menu.sensitive-data .menu-label {
      grid-column: 1;
    }
  `,
})
export class ChoiceFieldComponent {
  readonly fieldId = input.required<string>();
  readonly fieldName = input<string>();
  /** What the ids of the button and of the entries begin with. */
  readonly idStem = input.required<string>();
  readonly listLabel = input.required<string>();
  readonly hasButton = input(true);
  readonly opensAbove = input(false);
  /** Takes nothing but the entries; one of them is always chosen. */
  readonly onlyOptions = input(false);
  readonly value = input.required<string>();
  readonly options = input.required<readonly string[]>();
  readonly isOpen = input.required<boolean>();
  /** Element id of what is said of a wrong value; empty while the value will do. */
  readonly errorId = input('');
  /** What a screen reader says of the field besides its label. */
  readonly help = input('');
  readonly typed = output<string>();
  readonly picked = output<string>();
  readonly opened = output();
  readonly closed = output();
  /** The Enter key was pressed, and not for an entry of the list. */
  readonly entered = output();

  protected readonly above = above;
  protected readonly below = below;
  protected readonly isShown = computed(() => this.isOpen() && this.options().length > 0);
  protected readonly listId = computed(() => `${this.idStem()}-list`);
  /** Position of the entry that the keyboard or the pointer has reached; -1 for none. */
  protected readonly active = linkedSignal({
    source: this.isShown,
    computation: () => (this.onlyOptions() ? this.options().indexOf(this.value()) : -1),
  });

  protected optionId(index: number): string {
    return `${this.idStem()}-option-${index}`;
  }

  protected pick(event: Event, index: number): void {
    event.stopPropagation();
    this.picked.emit(this.options()[index]!);
  }

  protected keydown(event: KeyboardEvent): void {
    if (event.key === 'Tab') return this.closed.emit();
    if (!(this.isShown() ? this.keydownOpen(event) : this.keydownClosed(event.key))) return;
    event.preventDefault();
    event.stopPropagation();
  }

  private keydownClosed(key: string): boolean {
    if (key === 'Enter') this.entered.emit();
    else if (key === 'ArrowDown' || (this.onlyOptions() && (key === 'ArrowUp' || key === ' '))) this.opened.emit();
    else return false;
    return true;
  }

  private keydownOpen(event: KeyboardEvent): boolean {
    const { key } = event;
    const last = this.options().length - 1;
    if (key === 'Escape') this.closed.emit();
    else if (key === 'ArrowDown') this.moveTo(Math.min(this.active() + 1, last));
    else if (key === 'ArrowUp') this.moveTo(Math.max(this.active() - 1, 0));
    else if (key === 'Enter' && this.active() < 0) this.entered.emit();
    else if (key === 'Enter' || (this.onlyOptions() && key === ' ')) this.pick(event, this.active());
    else if (!this.onlyOptions()) return false;
    else if (key === 'Home') this.moveTo(0);
    else if (key === 'End') this.moveTo(last);
    else if (key.length === 1) this.moveTo(this.nextBeginningWith(key));
    else return false;
    return true;
  }

  private nextBeginningWith(letter: string): number {
    const from = this.active() + 1;
    const inOrder = [...this.options().slice(from), ...this.options().slice(0, from)];
    const found = inOrder.find((option) => option.toLowerCase().startsWith(letter.toLowerCase()));
    return found === undefined ? this.active() : this.options().indexOf(found);
  }

  private moveTo(index: number): void {
    this.active.set(index);
    this.scrollToActive();
  }

  protected scrollToActive(): void {
    if (this.active() >= 0) document.getElementById(this.optionId(this.active()))?.scrollIntoView({ block: 'nearest' });
  }
}
