import { CdkConnectedOverlay, CdkOverlayOrigin, type ConnectedPosition } from '@angular/cdk/overlay';
import { Component, computed, input, output, signal } from '@angular/core';
import { provideIcons } from '@ng-icons/core';
import { tablerMenuDeep } from '@ng-icons/tabler-icons';
import { IconButtonComponent } from '../../core/index.ts';

const below: ConnectedPosition = { originX: 'start', originY: 'bottom', overlayX: 'start', overlayY: 'top' };
const above: ConnectedPosition = { originX: 'start', originY: 'top', overlayX: 'start', overlayY: 'bottom' };

/** A text field with a list of what may be meant. Its holder decides which list is open. */
@Component({
  selector: 'orvik-suggest-field',
  imports: [CdkConnectedOverlay, CdkOverlayOrigin, IconButtonComponent],
  viewProviders: [provideIcons({ tablerMenuDeep })],
  template: `
    <div class="box" cdkOverlayOrigin #origin="cdkOverlayOrigin" #box>
      <input
        #field
        class="field sensitive-data"
        role="combobox"
        aria-haspopup="listbox"
        autocomplete="off"
        autocapitalize="off"
        spellcheck="false"
        [id]="fieldId()"
        [class.with-button]="hasButton()"
        [value]="value()"
        [attr.aria-expanded]="isShown()"
        [attr.aria-controls]="isShown() ? listId() : null"
        [attr.aria-activedescendant]="isShown() && active() >= 0 ? optionId(active()) : null"
        [attr.aria-invalid]="!!errorId()"
        [attr.aria-describedby]="errorId() || null"
        (focus)="field.select()"
        (input)="active.set(-1); typed.emit(field.value)"
        (keydown)="keydown($event)"
      />
      @if (hasButton()) {
        <button
          tabindex="-1"
          icon="tablerMenuDeep"
          [id]="idStem() + '-dropdown'"
          [iconButton]="buttonLabel()"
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
      [cdkConnectedOverlayPositions]="positions()"
      [cdkConnectedOverlayWidth]="box.offsetWidth"
      [cdkConnectedOverlayDisableClose]="true"
      (overlayOutsideClick)="box.contains($any($event.target)) || closed.emit()"
      (detach)="active.set(-1)"
    >
      <div class="menu" role="listbox" [id]="listId()" [attr.aria-label]="buttonLabel()">
        @for (option of options(); track option; let index = $index) {
          <div
            class="menu-item sensitive-data"
            role="option"
            [id]="optionId(index)"
            [class.active]="index === active()"
            [attr.aria-selected]="option === value()"
            (mousedown)="$event.preventDefault()"
            (click)="pick($event, option)"
          >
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
    .box > button {
      position: absolute;
      inset: 2px 2px auto auto;
    }
    .menu {
      width: 100%;
      min-width: 0;
      max-height: min(240px, 50vh);
      margin-block: var(--space-tight);
    }
    .menu-item {
      grid-template-columns: 1fr;
    }
    .menu-label {
      grid-column: 1;
    }
  `,
})
export class SuggestFieldComponent {
  readonly fieldId = input.required<string>();
  /** What the ids of the button and of the entries begin with. */
  readonly idStem = input.required<string>();
  readonly buttonLabel = input.required<string>();
  readonly hasButton = input.required<boolean>();
  readonly opensAbove = input(false);
  readonly value = input.required<string>();
  readonly options = input.required<readonly string[]>();
  readonly isOpen = input.required<boolean>();
  /** Element id of what is said of a wrong value; empty while the value will do. */
  readonly errorId = input('');
  readonly typed = output<string>();
  readonly picked = output<string>();
  readonly opened = output();
  readonly closed = output();
  /** The Enter key was pressed, and not on an entry of the list. */
  readonly entered = output();

  protected readonly isShown = computed(() => this.isOpen() && this.options().length > 0);
  protected readonly positions = computed(() => (this.opensAbove() ? [above, below] : [below, above]));
  protected readonly listId = computed(() => `${this.idStem()}-list`);
  /** Position of the entry that the arrow keys have reached; -1 for none. */
  protected readonly active = signal(-1);

  protected optionId(index: number): string {
    return `${this.idStem()}-option-${index}`;
  }

  protected pick(event: Event, option: string): void {
    event.stopPropagation();
    this.picked.emit(option);
  }

  protected keydown(event: KeyboardEvent): void {
    if (!this.actOn(event.key)) return;
    event.preventDefault();
    event.stopPropagation();
  }

  private actOn(key: string): boolean {
    const option = this.isShown() ? this.options()[this.active()] : undefined;
    if (key === 'Tab') this.closed.emit();
    if (key === 'Enter' && option !== undefined) this.picked.emit(option);
    else if (key === 'Enter') this.entered.emit();
    else if (key === 'ArrowDown' && !this.isShown()) this.opened.emit();
    else if (key === 'ArrowDown') this.moveTo(Math.min(this.active() + 1, this.options().length - 1));
    else if (key === 'ArrowUp' && this.isShown()) this.moveTo(Math.max(this.active() - 1, 0));
    else if (key === 'Escape' && this.isShown()) this.closed.emit();
    else return false;
    return true;
  }

  private moveTo(index: number): void {
    this.active.set(index);
    document.getElementById(this.optionId(index))?.scrollIntoView({ block: 'nearest' });
  }
}
