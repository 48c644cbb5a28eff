/** A changed file in a list of them. */
export interface FileRow {
  /** From the workspace's root, or on the server. No two rows have the same. */
  path: string;
  /** Without it the row has no badge. */
  change?: 'added' | 'modified' | 'deleted' | undefined;
  /** Stands for the path where that says little. */
  name?: string;
  /** Of an icon before the path; whoever names it provides it. */
  icon?: string;
  /** Behind the path, such as a revision. */
  note?: string;
  /** Its menu is about it alone, whatever is selected. */
  isApart?: boolean;
  /** What is being done with the file. Until that is over, it can't be touched. */
  busy?: string;
}

export const changeTags = {
  added: { text: 'NEW', look: 'new' },
  modified: { text: 'MOD', look: 'modified' },
  deleted: { text: 'DEL', look: 'deleted' },
} as const;
