/** A file as a model has written it anew. */
export interface FixBlock {
  path: string;
  content: string;
  /** Its end is missing: another file begins within it. */
  isBroken: boolean;
}

const END = '=== END ===';

/** The complete files in an answer, in their order. */
export function readFixBlocks(output: string): FixBlock[] {
  const blocks: FixBlock[] = [];
  const heading = /^=== FILE: (.+?) ===\n/gm;
  for (let found = heading.exec(output); found; found = heading.exec(output)) {
    const begin = heading.lastIndex;
    if (output.startsWith(END, begin)) continue;
    const end = output.indexOf(`\n${END}`, begin);
    if (end < 0) break;
    const content = output.slice(begin, end);
    blocks.push({ path: found[1]!.trim(), content, isBroken: /^=== FILE: /m.test(content) });
    heading.lastIndex = end + END.length;
  }
  return blocks;
}
