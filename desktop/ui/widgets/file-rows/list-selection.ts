import { MultiSelection } from '../multi-selection.ts';

/** How people select in a list: one alone, one more or less, a range, or everything. */
export class ListSelection {
  private readonly keys: () => readonly string[];
  private readonly used: () => void;
  readonly selection: MultiSelection;

  /** `used` hears of everything that people do here; a column clears its other lists then. */
  constructor(keys: () => readonly string[], used: () => void = () => {}, selection = new MultiSelection()) {
    this.keys = keys;
    this.used = used;
    this.selection = selection;
  }

  /** Says whether the item is selected alone now, which is how people ask to see it. */
  click(key: string, { extend, toggle }: { extend: boolean; toggle: boolean }): boolean {
    const extends_ = extend && this.selection.hasSelection();
    if (extends_) this.selectTo(key, toggle);
    else if (toggle) this.selection.toggle(key);
    else this.selection.select(key);
    this.used();
    return !extends_ && !toggle;
  }

  selectAll(): void {
    const [first, ...others] = this.keys();
    if (first === undefined) return;
    this.selection.select(first);
    this.selection.selectRange(others, true);
    this.used();
  }

  /** What a menu on an item is about: the selection that it belongs to, in the order of the list, or the item alone. */
  menuTargets(key: string): string[] {
    const isOneOfMany = this.selection.size() > 1 && this.selection.isSelected(key);
    if (!isOneOfMany) this.selection.select(key);
    this.used();
    return isOneOfMany ? this.selected() : [key];
  }

  /** In the order of the list. */
  selected(): string[] {
    return this.keys().filter((key) => this.selection.isSelected(key));
  }

  private selectTo(key: string, additive: boolean): void {
    const keys = this.keys();
    const [from, to] = [this.selection.getActive() ?? '', key].map((end) => keys.indexOf(end)).sort((a, b) => a - b);
    if (from! >= 0) this.selection.selectRange(keys.slice(from, to! + 1), additive);
  }
}
