import { lstatTolerant } from '../files/file-system.ts';
import { joinPath } from '../files/paths.ts';

/** A selected file. The empty record stands for no selection. */
export interface FileSelection {
  /** From the workspace's root. */
  relpath?: string;
  /** Of the working copy. */
  abspath?: string;
  /** Of the content to show, which an old version keeps elsewhere. */
  objectpath?: string;
  isDir?: boolean;
  /** A folder that the system presents as one file. */
  isPackage?: boolean;
  /** Not on the disk. */
  isVirtual?: boolean;
}

/** The selection of a working-copy file, as the disk has it now. */
export async function selectionOf(workdir: string, relpath: string): Promise<FileSelection> {
  const abspath = joinPath(workdir, relpath);
  const status = await lstatTolerant(abspath);
  return {
    relpath,
    abspath,
    objectpath: abspath,
    isDir: status?.isDirectory ?? false,
    isPackage: false,
    isVirtual: !status,
  };
}
