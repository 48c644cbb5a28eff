/** What the last button of a dialog offers, for a folder with or without local versions and a client. */
export function createButtonLabel(isNewOrvikWorkspace: boolean, hasClientAtLocation: boolean): string {
  if (isNewOrvikWorkspace) return hasClientAtLocation ? 'Initialize' : 'Create Workspace';
  return hasClientAtLocation ? 'Workspace Exists' : 'Connect to XQ Server';
}
