import { computed, signal } from '@angular/core';

export interface ImageSlider {
  label: string;
  filter: 'contrast' | 'brightness' | 'saturate' | 'hue-rotate' | 'invert';
  min: number;
  max: number;
  unit: '%' | 'deg';
}
type FilterName = ImageSlider['filter'];

export const imageSliders: readonly ImageSlider[] = [
  { label: 'Contrast', filter: 'contrast', min: 0, max: 100, unit: '%' },
  { label: 'Brightness', filter: 'brightness', min: 0, max: 200, unit: '%' },
  { label: 'Saturate', filter: 'saturate', min: 0, max: 200, unit: '%' },
  { label: 'Hue Rotate', filter: 'hue-rotate', min: -180, max: 180, unit: 'deg' },
  { label: 'Invert', filter: 'invert', min: 0, max: 100, unit: '%' },
];

/** Where the sliders rest. A filter applies only once its slider has been moved. */
export const SLIDER_DEFAULTS: Readonly<Record<FilterName, number>> = {
  contrast: 50,
  brightness: 100,
  saturate: 100,
  'hue-rotate': 0,
  invert: 0,
};

export interface Swatch {
  name: string;
  /** None for the pattern that stands for transparency. */
  color?: string;
}

export const swatches: readonly Swatch[] = [
  { name: 'Checkerboard' },
  { name: 'White', color: '#ffffff' },
  { name: 'Black', color: '#000000' },
  { name: 'Grey', color: '#777777' },
  { name: 'Purple', color: '#7450b8' },
  { name: 'Red', color: '#c23b34' },
  { name: 'Orange', color: '#e08a32' },
  { name: 'Green', color: '#3c9a55' },
];

/** How a picture is shown: on which background, and through which filters. The file stays as it is. */
export class ImageDisplay {
  readonly backgroundColor = signal<Swatch | null>(null);
  readonly sliderValues = signal(SLIDER_DEFAULTS);
  /** In the order in which the sliders were first moved. */
  private readonly lastImageFilterValues = signal<ReadonlyMap<FilterName, string>>(new Map());
  readonly filter = computed(() =>
    [...this.lastImageFilterValues()].map(([name, value]) => `${name}(${value})`).join(' '),
  );

  changeImageSlider({ filter, unit }: ImageSlider, value: number): void {
    this.sliderValues.update((values) => ({ ...values, [filter]: value }));
    this.lastImageFilterValues.update((values) => new Map(values).set(filter, `${value}${unit}`));
  }

  resetImageSliders(): void {
    this.sliderValues.set(SLIDER_DEFAULTS);
    this.lastImageFilterValues.set(new Map());
  }
}
