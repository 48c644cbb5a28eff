import { computed, signal } from '@angular/core';

/** What an input of a procedural material holds. */
export const SubstanceIOType = {
  Substance_IOType_Float: 0,
  Substance_IOType_Float2: 1,
  Substance_IOType_Float3: 2,
  Substance_IOType_Float4: 3,
  Substance_IOType_Integer: 4,
  Substance_IOType_Image: 5,
  Substance_IOType_String: 6,
  Substance_IOType_Font: 7,
  Substance_IOType_Integer2: 8,
  Substance_IOType_Integer3: 9,
  Substance_IOType_Integer4: 10,
} as const;
export type SubstanceIOType = (typeof SubstanceIOType)[keyof typeof SubstanceIOType];

/** With what a person would adjust it. */
export const SubstanceInputWidget = {
  Input_NoWidget: 0,
  Input_Slider: 1,
  Input_Angle: 2,
  Input_Color: 3,
  Input_Togglebutton: 4,
  Input_Combobox: 5,
  Input_Image: 6,
  Input_Position: 7,
  Input_INTERNAL_COUNT: 8,
} as const;
export type SubstanceInputWidget = (typeof SubstanceInputWidget)[keyof typeof SubstanceInputWidget];

/** A number, or one for each component. */
export type InputValue = number | readonly number[];

export interface MaterialInput {
  isVisible: boolean;
  mType: SubstanceIOType;
  mIdentifier: string;
  mValue: InputValue;
  mDefaultValue: InputValue;
  widget: SubstanceInputWidget;
}

/** In the order of the types. */
const componentCounts = [1, 2, 3, 4, 1, 0, 0, 0, 2, 3, 4];

export interface InputComponent {
  /** The only component of a plain number has none. */
  name: string;
  index: number;
}

export function getControlCount(type: SubstanceIOType): InputComponent[] {
  const names = componentCounts[type] === 1 ? [''] : ['X', 'Y', 'Z', 'W'].slice(0, componentCounts[type]);
  return names.map((name, index) => ({ name, index }));
}

/** From shares of one to "#rrggbb". */
export const rgbToHex = (color: readonly number[]): string =>
  `#${color
    .map((share) =>
      Math.floor(255 * share)
        .toString(16)
        .padStart(2, '0'),
    )
    .join('')}`;

export function hexToRgb(text: string): number[] | undefined {
  const digits = /^#([0-9a-f]{2})([0-9a-f]{2})([0-9a-f]{2})$/i.exec(text);
  return digits?.slice(1).map((pair) => Number.parseInt(pair, 16) / 255);
}

/** The inputs of the shown materials, and what a person has put in place of their values. */
export class MaterialInputs {
  private readonly reported = signal<readonly MaterialInput[]>([]);
  readonly uiControls = computed(() => this.reported().filter(({ isVisible }) => isVisible));
  /** By identifier. Each change makes a new map. */
  readonly overrideValues = signal<ReadonlyMap<string, InputValue>>(new Map());

  setUiControls(inputs: ReadonlyMap<string, MaterialInput>): void {
    this.reported.set([...inputs.values()]);
  }

  changeSliderControl(input: MaterialInput, value: number, index: number): void {
    const count = componentCounts[input.mType]!;
    if (count === 1) this.override(input, value);
    const values = this.overrideValues().get(input.mIdentifier) ?? input.mValue;
    if (count > 1) this.override(input, (values as readonly number[]).with(index, value));
  }

  changeSlideToggleControl(input: MaterialInput, isOn: boolean): void {
    this.override(input, isOn ? 1 : 0);
  }

  changeControlColor(input: MaterialInput, text: string): void {
    const color = hexToRgb(text);
    if (color) this.override(input, color);
  }

  /** What is missing is taken from the default value. */
  getControlValue(input: MaterialInput, field: 'mValue' | 'mDefaultValue', index: number): number | undefined {
    const read = (value: InputValue | undefined): number | undefined =>
      typeof value === 'object' ? value[index] : value;
    return read(input[field]) ?? read(input.mDefaultValue);
  }

  private override({ mIdentifier }: MaterialInput, value: InputValue): void {
    this.overrideValues.update((values) => new Map(values).set(mIdentifier, value));
  }
}
