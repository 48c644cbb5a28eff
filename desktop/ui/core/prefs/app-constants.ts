import { manifest } from '../../../app/shared/manifest.ts';

export const DIALOG_WIDTH = '656px';
export const DIALOG_WIDTH_WIDE = '960px';

export const TERMINOLOGY_CHECK_OUT = 'Check out';
export const TERMINOLOGY_FREE = 'Free';
export const TERMINOLOGY_RECONCILE = 'Reconcile';
export const TERMINOLOGY_SUBMIT = 'Submit';
export const TERMINOLOGY_SYNC = 'Sync';

/** Pages of the documentation that dialogs name for "Learn More". */
export const HelpTopic = { Root: 'Root', CreateWorkspace: 'CreateWorkspace', Collaborate: 'Collaborate' } as const;
export type HelpTopic = (typeof HelpTopic)[keyof typeof HelpTopic];

export const DOCS_URL: string = manifest.links.docs;
export const SUPPORT_PAGE_URL: string = manifest.links.support;
export const COMMUNITY_URL: string = manifest.links.community;
export const RELEASE_NOTES_URL: string = manifest.links.releaseNotes;
export const EXPERIMENTS_DOCS_URL: string = manifest.links.experimentsDocs;
export const NAME_SYNTAX_URL: string = manifest.links.nameSyntax;
export const SERVER_PRICING_URL: string = manifest.links.serverPricing;
export const SOLUTIONS_PAGE_URL: string = manifest.links.solutions;
export const SUPPORT_EMAIL: string = manifest.links.supportEmail;
export const licenseTextUrl = (): string => manifest.links.license;
