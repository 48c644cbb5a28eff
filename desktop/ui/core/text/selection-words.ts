/** The words with which a dialog speaks of what was selected. */
export interface SelectionPhrases {
  noun: string;
  nounCap: string;
  /** "the file", "your selection" */
  determined: string;
  determinedCap: string;
  plural: boolean;
}

const capital = (text: string): string => text.charAt(0).toUpperCase() + text.slice(1);

/** Takes one flag an item: whether it is a folder. */
export function describeSelection(areFolders: boolean[]): SelectionPhrases {
  const plural = areFolders.length > 1;
  let noun = areFolders[0] ? 'directory' : 'file';
  if (plural && areFolders.every(Boolean)) noun = 'directories';
  else if (plural) noun = areFolders.some(Boolean) ? 'selection' : 'files';
  const determined = noun === 'selection' ? 'your selection' : `the ${noun}`;
  return { noun, nounCap: capital(noun), determined, determinedCap: capital(determined), plural };
}

/** The same for paths of a server, where "/..." stands for a whole folder. */
export function describePathsSelection(paths: string[]): SelectionPhrases {
  return describeSelection(paths.map((path) => path.endsWith('/...')));
}
