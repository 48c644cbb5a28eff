import { Component, ViewEncapsulation, inject } from '@angular/core';
import { PickerComponent } from '@ctrl/ngx-emoji-mart';
import { PopoverRef } from './popover-ref.ts';

/** Lets a person choose an emoji, and closes its popover with it. */
@Component({
  selector: 'orvik-emoji-picker',
  imports: [PickerComponent],
  encapsulation: ViewEncapsulation.None,
  styleUrl: './emoji-picker.component.scss',
  template: `<emoji-mart
    color="var(--selection-rim)"
    [autoFocus]="true"
    [darkMode]="true"
    [isNative]="true"
    [enableSearch]="true"
    [showPreview]="false"
    [i18n]="texts"
    (emojiSelect)="choose($event.emoji.native)"
  />`,
})
export class EmojiPickerComponent {
  private readonly popover = inject(PopoverRef);

  protected readonly texts = {
    search: 'Search',
    emojilist: 'List of emoji',
    notfound: 'No Emoji Found',
    clear: 'Clear',
    categories: {
      search: 'Search Results',
      recent: 'Frequently Used',
      people: 'Smileys & People',
      nature: 'Animals & Nature',
      foods: 'Food & Drink',
      activity: 'Activity',
      places: 'Travel & Places',
      objects: 'Objects',
      symbols: 'Symbols',
      flags: 'Flags',
      custom: 'Custom',
    },
    skintones: {
      1: 'Default Skin Tone',
      2: 'Light Skin Tone',
      3: 'Medium-Light Skin Tone',
      4: 'Medium Skin Tone',
      5: 'Medium-Dark Skin Tone',
      6: 'Dark Skin Tone',
    },
  };

  protected choose(emoji: string | undefined): void {
    this.popover.close(emoji);
  }
}
