/** What a changelist was like when its description was written. */
export interface Described {
  files: ReadonlySet<string>;
  /** The description that the server has. */
  stored: string;
}

interface Unsent extends Described {
  description: string;
}

/** Descriptions that were written and not sent, for another try with the same files, or what is left of them. */
export class UnsentDescriptions {
  private readonly unsent = new Map<string, Unsent>();

  keep(workdir: string, changelist: string, described: Described, description: string): void {
    this.unsent.set(keyOf(workdir, changelist), { ...described, description });
  }

  forget(workdir: string, changelist: string): void {
    this.unsent.delete(keyOf(workdir, changelist));
  }

  /** Nothing once somebody has stored another one. */
  find(workdir: string, changelist: string, { files, stored }: Described): string | undefined {
    const unsent = this.unsent.get(keyOf(workdir, changelist));
    const isCurrent = unsent?.stored === stored && [...files].every((file) => unsent.files.has(file));
    return isCurrent ? unsent.description : undefined;
  }
}

const keyOf = (workdir: string, changelist: string): string => `${changelist}@${workdir}`;
