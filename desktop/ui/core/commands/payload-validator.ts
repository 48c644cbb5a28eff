import { type Payload, ValidationOutcome, type ValidationResult } from './command-descriptor.ts';

/** A record as JSON has it: neither a list nor nothing. */
export function isRecord(value: unknown): value is Payload {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}

/** Names in single quotes, as every refusal lists them. */
export function quoteAll(names: readonly string[]): string {
  return names.map((name) => `'${name}'`).join(', ');
}

/**
 * Reads a payload that nobody has vetted. A reader that finds a fault notes it and answers with a harmless
 * value, so that one look at a payload names everything that is wrong with it.
 */
export class PayloadValidator {
  private readonly fields: Payload;
  private readonly problems: string[] = [];

  constructor(payload: unknown) {
    this.fields = isRecord(payload) ? payload : {};
    if (isRecord(payload) || payload === undefined || payload === null) return;
    this.addProblem(`payload must be an object, got ${Array.isArray(payload) ? 'an array' : typeof payload}`);
  }

  requireString(field: string): string {
    if (this.isMissing(field)) return '';
    const text = this.optionalString(field);
    if (text === undefined || text.trim()) return text ?? '';
    this.addProblem(`'${field}' must not be empty`);
    return '';
  }

  optionalString(field: string): string | undefined {
    const value = this.valueOf(field);
    if (value === undefined || typeof value === 'string') return value;
    return this.refuse(`'${field}' must be a string, got ${typeof value}`);
  }

  requireBoolean(field: string): boolean {
    return this.isMissing(field) ? false : (this.optionalBoolean(field) ?? false);
  }

  optionalBoolean(field: string): boolean | undefined {
    const value = this.valueOf(field);
    if (value === undefined || typeof value === 'boolean') return value;
    return this.refuse(`'${field}' must be a boolean (true or false), got ${typeof value}`);
  }

  optionalNumber(field: string): number | undefined {
    const value = this.valueOf(field);
    if (value === undefined) return undefined;
    if (typeof value !== 'number')
      return this.refuse(`'${field}' must be a finite number, got ${JSON.stringify(value)}`);
    return Number.isFinite(value) ? value : this.refuse(`'${field}' must be a finite number, got ${value}`);
  }

  requireStringArray(field: string): string[] {
    if (this.isMissing(field)) return [];
    const value = this.valueOf(field);
    if (!Array.isArray(value)) return this.refuse(`'${field}' must be an array of strings`) ?? [];
    const odd = value.findIndex((element) => typeof element !== 'string');
    if (odd < 0) return value as string[];
    return this.refuse(`'${field}[${odd}]' must be a string, got ${typeof value[odd]}`) ?? [];
  }

  optionalStringArray(field: string): string[] | undefined {
    const value = this.valueOf(field);
    if (value === undefined) return undefined;
    if (Array.isArray(value) && value.every((element) => typeof element === 'string')) return value;
    return this.refuse(`'${field}' must be an array of strings`);
  }

  /** One of the values of an enumeration such as `InteractionMode`. */
  requireEnum<T extends string>(field: string, values: Readonly<Record<string, T>>): T | undefined {
    return this.isMissing(field, ` (one of: ${quoteAll(Object.values(values))})`)
      ? undefined
      : this.optionalEnum(field, values);
  }

  optionalEnum<T extends string>(field: string, values: Readonly<Record<string, T>>): T | undefined {
    const text = this.optionalString(field);
    if (text === undefined) return undefined;
    const known = Object.values(values);
    return (
      known.find((value) => value === text) ??
      this.refuse(`'${field}' must be one of: ${quoteAll(known)}, got '${text}'`)
    );
  }

  optionalStringMap(field: string): Record<string, string> | undefined {
    const value = this.valueOf(field);
    if (value === undefined) return undefined;
    if (!isRecord(value)) return this.refuse(`'${field}' must be an object mapping strings to strings`);
    const odd = Object.keys(value).find((key) => typeof value[key] !== 'string');
    if (odd === undefined) return { ...value } as Record<string, string>;
    return this.refuse(`'${field}.${odd}' must be a string, got ${typeof value[odd]}`);
  }

  /** For rules across fields, and for what a caller of this kind may not ask. */
  addProblem(text: string): void {
    this.problems.push(text);
  }

  rejectUnknownFields(expected: readonly string[]): void {
    const unknown = Object.keys(this.fields).filter((field) => !expected.includes(field));
    if (!unknown.length) return;
    const noun = unknown.length === 1 ? 'unknown field' : 'unknown fields';
    this.addProblem(`${noun}: ${quoteAll(unknown)}. Expected: ${quoteAll(expected)}`);
  }

  result<T>(value: T): ValidationResult<T> {
    return this.problems.length
      ? { outcome: ValidationOutcome.Invalid, error: this.problems.join('; ') }
      : { outcome: ValidationOutcome.Valid, value };
  }

  /** Null counts as absent. */
  private valueOf(field: string): unknown {
    return this.fields[field] ?? undefined;
  }

  private isMissing(field: string, choices = ''): boolean {
    if (this.valueOf(field) !== undefined) return false;
    this.addProblem(`'${field}' is required${choices}`);
    return true;
  }

  private refuse(problem: string): undefined {
    this.addProblem(problem);
  }
}
