import { accessSync, readFileSync } from 'node:fs';
import { replaceFile } from '../../../common/replace-file.ts';

/** The text of any thrown value. */
export function getErrorMessage(value: unknown): string {
  const inner = (value as { error?: unknown } | undefined)?.error;
  const error = inner === undefined ? value : inner;
  const message = (error as { message?: unknown } | undefined)?.message;
  if (typeof message === 'string') return message;
  if (message !== undefined) console.log(error, message);
  return typeof error === 'string' ? error : 'unknown error';
}

export function readJsonSync(path: string): unknown {
  const text = readFileSync(path, 'utf8');
  try {
    return JSON.parse(text);
  } catch (error) {
    throw new Error(`failed to parse JSON file at "${path}": ${getErrorMessage(error)}`, { cause: error });
  }
}

export function writeJsonSync(path: string, data: unknown, indent: number | string = 2): void {
  let text: string;
  try {
    text = JSON.stringify(data, null, indent);
  } catch (error) {
    throw new Error(`failed to stringify data for JSON file at "${path}": ${getErrorMessage(error)}`, { cause: error });
  }
  replaceFile(path, text);
}

export function pathExistsSync(path: string): boolean {
  try {
    accessSync(path);
    return true;
  } catch {
    return false;
  }
}

/** The elements of the first list that the second lacks. */
export function difference<T>(first: T[], second: T[]): T[] {
  const known = new Set(second);
  return first.filter((element) => !known.has(element));
}
