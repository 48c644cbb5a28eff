import type { InWorkspace, MayAsk } from './common-fields.ts';

/** Signing in and out. */
export interface SessionPayloads {
  'session.logout': InWorkspace & { xqport?: string; xquser?: string };
  'session.login': InWorkspace &
    MayAsk & {
      xqport?: string;
      xquser?: string;
      password?: string;
      sso?: boolean;
      xqcharset?: string;
      setGlobalEnv?: boolean;
    };
}
