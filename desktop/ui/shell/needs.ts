// What the shell asks of areas above it.

/** Leads a person through making a workspace. */
export abstract class CreateWorkspaceFlow {
  /** `parentDir` presets the folder in which it is made. Reports its own failures. */
  abstract createWorkspaceAction(parentDir?: string): Promise<void>;
}
