import { Component, computed, model } from '@angular/core';
import { provideIcons } from '@ng-icons/core';
import { tablerGridDots, tablerList } from '@ng-icons/tabler-icons';
import { FileviewType } from './browser-item.ts';
import { ToggleGroupComponent } from './toggle-group.component.ts';

/** Chooses between a list and a grid, and how large the pictures of the grid are. */
@Component({
  selector: 'orvik-layout-switch',
  imports: [ToggleGroupComponent],
  viewProviders: [provideIcons({ tablerGridDots, tablerList })],
  template: `
    <orvik-toggle-group
      ariaLabel="Layout"
      [options]="['', '']"
      [optionNames]="['List', 'Grid']"
      [icons]="['tablerList', 'tablerGridDots']"
      [selected]="fileViewType()"
      (onToggle)="choose($event)"
    />
    <input
      class="slider"
      type="range"
      min="150"
      max="250"
      step="10"
      aria-label="Size of the pictures"
      [disabled]="!isGrid()"
      [value]="gridItemHeight()"
      (input)="resize($event)"
    />
  `,
  styles: `
    :host {
      display: contents;
    }
  `,
})
export class LayoutSwitchComponent {
  readonly fileViewType = model.required<FileviewType>();
  readonly gridItemHeight = model.required<number>();
  protected readonly isGrid = computed(() => this.fileViewType() === FileviewType.GRID_VIEW);

  protected choose(type: number): void {
    this.fileViewType.set(type as FileviewType);
  }

  protected resize({ target }: Event): void {
    this.gridItemHeight.set((target as HTMLInputElement).valueAsNumber);
  }
}
