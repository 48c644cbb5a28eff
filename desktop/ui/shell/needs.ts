// What the shell asks of areas above it. Until one of them provides it, the control that needs it stays away or says why.

/** Leads a person through making a workspace. */
export abstract class CreateWorkspaceFlow {
  /** `parentDir` presets the folder in which it is made. Reports its own failures. */
  abstract createWorkspaceAction(parentDir?: string): Promise<void>;
}

export const noCreateWorkspaceYet = 'Workspaces can be created here soon. Until then, open the folder of one.';
