/** A file as a model has written it anew. */
export interface FixBlock {
  path: string;
  content: string;
  /** Its end is missing: another file begins within it. */
  isBroken: boolean;
}

const block = /^=== FILE: (.+?) ===\n(?!=== END ===)([^]*?)\n=== END ===/gm;

/** The complete files in an answer, in their order. */
export const readFixBlocks = (output: string): FixBlock[] =>
  [...output.matchAll(block)].map(([, path, content]) => ({
    path: path!.trim(),
    content: content!,
    isBroken: /^=== FILE: /m.test(content!),
  }));
