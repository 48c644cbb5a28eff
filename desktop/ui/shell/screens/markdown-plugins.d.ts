// These packages bring no types of their own.
declare module 'markdown-it-emoji' {
  export const full: import('markdown-it').PluginSimple;
}
declare module 'markdown-it-html5-media' {
  export const html5Media: import('markdown-it').PluginWithOptions<{ videoAttrs?: string; audioAttrs?: string }>;
}
declare module 'markdown-it-link-attributes' {
  const linkAttributes: import('markdown-it').PluginWithOptions<{ attrs: Record<string, string> }>;
  export default linkAttributes;
}
