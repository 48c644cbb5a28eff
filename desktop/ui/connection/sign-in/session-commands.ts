import {
  command,
  CommandId,
  type CommandPayloads,
  InteractionMode,
  InvocationSource,
  type PayloadValidator,
  type RegisteredCommand,
} from '../../core/index.ts';

export type SessionLoginPayload = CommandPayloads[typeof CommandId.SessionLogin];

/** What the commands set going; each answers whether it went ahead. */
export interface SessionFlows {
  loginUIFlow(payload: SessionLoginPayload): Promise<boolean>;
  logoutUIFlow(workdir: string, xqport?: string, xquser?: string): Promise<boolean>;
}

export function sessionCommands(flows: SessionFlows): RegisteredCommand[] {
  return [
    command({
      id: CommandId.SessionLogout,
      title: 'Sign Out',
      category: 'Session',
      description:
        'Signs out of a Ravelint connection, invalidating the ticket on the server and locally. The next command that talks to the server will trigger session recovery. No confirmation — signing out destroys no work.',
      run: ({ workdir, xqport, xquser }) => flows.logoutUIFlow(workdir, xqport, xquser),
    }),
    command({
      id: CommandId.SessionLogin,
      title: 'Sign In',
      category: 'Session',
      description:
        'Signs in to a Ravelint connection and persists the credentials. Normally shows the connection picker and the credential modal; a caller that cannot answer a modal supplies the credentials in the payload instead.',
      check: checkCredentials,
      run: (payload) => flows.loginUIFlow(payload),
    }),
  ];
}

function checkCredentials(payload: SessionLoginPayload, fields: PayloadValidator, source: InvocationSource): void {
  const { xqport, xquser, password, sso, interaction } = payload;
  if (password && source !== InvocationSource.Cdp)
    fields.addProblem(
      `'password' cannot be supplied by a ${source} caller — a password stored in a script or typed into the console outlives the sign-in it was for. Dispatch with interaction 'promptUser' and let the user type it.`,
    );
  if (password && sso) fields.addProblem("'password' and 'sso' are mutually exclusive — pick one.");
  if (interaction !== InteractionMode.CallerDecided) return;
  if (!xqport || !xquser)
    fields.addProblem(
      "'xqport' and 'xquser' are required under interaction 'callerDecided' — the connection picker cannot be shown.",
    );
  if (!password && !sso)
    fields.addProblem(
      "one of 'password' or 'sso' is required under interaction 'callerDecided' — the credential modal cannot be shown.",
    );
}
