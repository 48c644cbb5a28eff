import DOMPurify from 'dompurify';
import MarkdownIt, { type PluginSimple } from 'markdown-it';
import anchor from 'markdown-it-anchor';
import attributes from 'markdown-it-attrs';
import { full as emoji } from 'markdown-it-emoji';
import { html5Media } from 'markdown-it-html5-media';
import linkAttributes from 'markdown-it-link-attributes';

const renderer = new MarkdownIt('default', { html: true, linkify: false, typographer: false })
  .use(anchor)
  .use(emoji)
  // Typed against the package's other module form, which differs in name only.
  .use(attributes as unknown as PluginSimple)
  .use(html5Media, {
    videoAttrs: 'autoplay playsinline loop muted class="html5-video-player"',
    audioAttrs: 'controls class="html5-audio-player"',
  })
  .use(linkAttributes, { attrs: { target: '_blank', rel: 'noopener' } });
// Files of the disk are refused otherwise, and the notes' own pictures are such files.
renderer.validateLink = () => true;

/** Notes lead to files and outside pages, and their videos play at once. */
const kept = { ADD_ATTR: ['target', 'playsinline'], ALLOW_UNKNOWN_PROTOCOLS: true };

/**
 * The notes as HTML. The HTML in them passes through but for what runs: scripts, event attributes and frames. Pictures
 * and files that they name are looked up from `address`, where the notes themselves lie.
 */
export function renderReleaseNotes(markdown: string, address: string): string {
  renderer.normalizeLink = (link) => (link.startsWith('#') ? link : (URL.parse(link, address)?.href ?? link));
  return DOMPurify.sanitize(renderer.render(markdown), kept);
}
