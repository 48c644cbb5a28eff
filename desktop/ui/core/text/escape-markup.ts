const entities: Readonly<Record<string, string>> = {
  '&': '&amp;',
  '<': '&lt;',
  '>': '&gt;',
};

/** Makes a name or message safe to stand in a text with markup. */
export function escapeMarkup(text: string): string {
  return text.replace(/[&<>]/g, (character) => entities[character]!);
}
