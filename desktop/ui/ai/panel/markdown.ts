import MarkdownIt from 'markdown-it';

// HTML in an answer shows as text, and a picture that it names is never fetched.
const renderer = new MarkdownIt('default', { html: false, linkify: true, breaks: true }).disable('image');

/** An answer as HTML. Only the renderer's own tags are in it. */
export const renderAnswer = (markdown: string): string => renderer.render(markdown);

/**
 * Shows HTML in an element that has shown its beginning before. What stays the same is left alone, and with it what people
 * have selected there or scrolled to.
 */
export function showHtml(element: Element, html: string): void {
  const template = document.createElement('template');
  template.innerHTML = html;
  const next = [...template.content.childNodes];
  const shown = [...element.childNodes];
  const changed = shown.findIndex((node, at) => !next[at]?.isEqualNode(node));
  const kept = changed < 0 ? shown.length : changed;
  for (const node of shown.slice(kept)) node.remove();
  element.append(...next.slice(kept));
}
