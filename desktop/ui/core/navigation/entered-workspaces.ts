/** Under this key a window remembers them, also when its page is loaded anew. */
const WORKSPACES_KEY = 'workspaces';

/** The workspaces into which somebody has come by their top folder, in this window or in the one that has opened it. */
export const enteredWorkspaces = (): string[] => JSON.parse(sessionStorage.getItem(WORKSPACES_KEY) ?? '[]') as string[];

export function rememberEntered(...workspaces: string[]): void {
  const all = new Set([...enteredWorkspaces(), ...workspaces]);
  sessionStorage.setItem(WORKSPACES_KEY, JSON.stringify([...all]));
}
