import about from '../../../package.json' with { type: 'json' };

/** The program's name and version, and every outside address that it may use. An empty address disables its service. */
export const manifest = {
  productName: 'Ravelint Orvik',
  version: about.version,
  /** The changelist that the build was made from: a placeholder, until a release process fills it in. */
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
