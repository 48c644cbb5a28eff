import { outputOf } from './processes.ts';

/**
 * The variables with which a program of the system reads names beyond ASCII, where the locale has no such letters: a
 * browser would open no file with such a name, and exit when one is pasted or dropped; a dialog would answer with "?" in
 * place of letters. Nothing elsewhere: a locale also decides what the keyboard types, and one from before UTF-8 may read
 * the names of its own files, at which a browser in UTF-8 would exit.
 */
export async function localeForNames(): Promise<Record<string, string>> {
  if (process.platform !== 'linux') return {};
  // A system without this command is left as it is.
  const charmap = await outputOf('locale', ['charmap']).catch(() => '');
  if (charmap.trim() !== 'ANSI_X3.4-1968') return {}; // that's ASCII
  const { LANGUAGE, LC_ALL, LC_MESSAGES, LANG } = process.env;
  return { LC_ALL: 'C.UTF-8', LANGUAGE: LANGUAGE || LC_ALL || LC_MESSAGES || LANG || '' };
}
