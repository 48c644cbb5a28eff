import about from '../../../package.json' with { type: 'json' };

/** What the program says about itself, and every outside address and key it may use. An empty address sends nothing. */
export const manifest = {
  productName: 'Ravelint Orvik',
  version: about.version,
  /** The changelist that the build was made from; a value with "@" was never filled in. */
  changelist: '@CHANGELIST@',
  services: {
    crashReports: '',
    analytics: '',
    analyticsProjectKey: '',
    updateFeed: '',
    anthropic: 'https://api.anthropic.com',
  },
  links: {
    docs: '',
    support: '',
    community: '',
    releaseNotes: '',
    experimentsDocs: '',
    nameSyntax: '',
    serverPricing: '',
    solutions: '',
    license: '',
    anthropicConsole: 'https://console.anthropic.com',
    privacyByDesign: 'https://en.wikipedia.org/wiki/Privacy_by_design',
    supportEmail: '',
  },
} as const;
