interface Unsent {
  files: ReadonlySet<string>;
  description: string;
}

/** Descriptions of submits that have failed, for another try with the same files, or what is left of them. */
export class UnsentDescriptions {
  private readonly unsent = new Map<string, Unsent>();

  keep(workdir: string, changelist: string, files: readonly string[], description: string): void {
    this.unsent.set(keyOf(workdir, changelist), { files: new Set(files), description });
  }

  forget(workdir: string, changelist: string): void {
    this.unsent.delete(keyOf(workdir, changelist));
  }

  find(workdir: string, changelist: string, files: readonly string[]): string | undefined {
    const unsent = this.unsent.get(keyOf(workdir, changelist));
    return unsent && files.every((file) => unsent.files.has(file)) ? unsent.description : undefined;
  }
}

const keyOf = (workdir: string, changelist: string): string => `${changelist}@${workdir}`;
