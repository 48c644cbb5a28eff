import { outputOf } from './processes.ts';

/**
 * The variables with which a program of the system reads names beyond ASCII, where the locale isn't one of UTF-8: a
 * browser would open no file with such a name, and exit when one is pasted or dropped; a dialog would answer with "?" in
 * place of letters. Nothing elsewhere, since a locale also decides what the keyboard types.
 */
export async function localeForNames(): Promise<Record<string, string>> {
  if (process.platform !== 'linux') return {};
  // A system without this command is left as it is.
  const charmap = await outputOf('locale', ['charmap']).catch(() => 'UTF-8');
  if (charmap.trim() === 'UTF-8') return {};
  const { LANGUAGE, LC_ALL, LC_MESSAGES, LANG } = process.env;
  return { LC_ALL: 'C.UTF-8', LANGUAGE: LANGUAGE || LC_ALL || LC_MESSAGES || LANG || '' };
}
