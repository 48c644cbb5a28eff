import { Failure } from '../failure.ts';

/** Reads the fields of a JSON object and says where one is not what it should be. */
export class Fields {
  private readonly where: string;
  private readonly values: Record<string, unknown>;

  constructor(where: string, value: unknown, known?: readonly string[]) {
    if (typeof value !== 'object' || value === null || Array.isArray(value)) throw wrong(where, 'must be an object');
    const odd = Object.keys(value).find((key) => known && !known.includes(key));
    if (odd !== undefined) throw wrong(where, `has an unknown field "${odd}"`);
    this.where = where;
    this.values = value as Record<string, unknown>;
  }

  has(key: string): boolean {
    return this.values[key] !== undefined;
  }

  text(key: string, fallback?: string): string {
    return this.read(key, fallback, (value) => typeof value === 'string', 'a text');
  }

  flag(key: string, fallback?: boolean): boolean {
    return this.read(key, fallback, (value) => typeof value === 'boolean', 'true or false');
  }

  oneOf<T extends string>(key: string, choices: readonly T[], fallback?: T): T {
    return this.read(key, fallback, (value) => choices.includes(value as T), `one of ${choices.join(', ')}`);
  }

  /** The objects of a list; without the key, none. */
  objects(key: string, known: readonly string[]): Fields[] {
    const values = this.read<unknown[]>(key, [], Array.isArray, 'a list');
    return values.map((value, index) => new Fields(`${this.path(key)}[${index}]`, value, known));
  }

  texts(key: string): string[] {
    const isTexts = (value: unknown): boolean => Array.isArray(value) && value.every((one) => typeof one === 'string');
    return this.read<string[]>(key, [], isTexts, 'a list of strings');
  }

  /** An object with any keys, as pairs of key and text. */
  entries(key: string): [string, string][] {
    const inner = new Fields(this.path(key), this.values[key] ?? {});
    return Object.keys(inner.values).map((name) => [name, inner.text(name)]);
  }

  private path(key: string): string {
    return this.where ? `${this.where}.${key}` : key;
  }

  private read<T>(key: string, fallback: T | undefined, fits: (value: unknown) => boolean, kind: string): T {
    const value = this.values[key] ?? fallback;
    if (!fits(value)) throw wrong(this.path(key), `must be ${kind}`);
    return value as T;
  }
}

const wrong = (where: string, what: string): Failure =>
  new Failure('refused', `${where || 'The description'} ${what}.`);
