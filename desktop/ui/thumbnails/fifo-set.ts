/** A set of limited size: the text that was added first makes room. Looking for a text doesn't keep it longer. */
export class FifoSet {
  private readonly texts = new Set<string>();
  private readonly capacity: number;

  constructor(capacity: number) {
    this.capacity = capacity;
  }

  has(text: string): boolean {
    return this.texts.has(text);
  }

  add(text: string): void {
    if (this.texts.has(text)) return;
    if (this.texts.size >= this.capacity) this.texts.delete(this.texts.values().next().value!);
    this.texts.add(text);
  }
}
