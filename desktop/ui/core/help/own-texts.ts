import type { manifest } from '../../../app/shared/manifest.ts';

export type GuideSection = 'workspaces' | 'experiments' | 'servers' | 'names';

/** What the program tells by itself where its build has no address for a page on the web. */
export const OWN_TEXTS = {
  docs: 'workspaces',
  experimentsDocs: 'experiments',
  nameSyntax: 'names',
  serverPricing: 'servers',
  solutions: 'servers',
  license: 'licences',
} as const satisfies Partial<Record<keyof typeof manifest.links, GuideSection | 'licences'>>;
