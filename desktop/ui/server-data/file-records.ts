import { parentPath } from '../core/index.ts';
import type { ProtoXQFstatResponse } from '../schema/index.ts';

/** The folder of a file as seen from the workspace's root, which is ".". */
const folderOf = (relpath: string): string => parentPath(relpath) || '.';

/** The server's records of a workspace's files, by their path from its root. Those of one folder are found at once. */
export class FileRecords {
  private readonly records = new Map<string, ProtoXQFstatResponse>();
  private readonly folders = new Map<string, Set<string>>();

  get byPath(): ReadonlyMap<string, ProtoXQFstatResponse> {
    return this.records;
  }

  put(record: ProtoXQFstatResponse): void {
    const path = record.getFilerelpath();
    this.records.set(path, record);
    const folder = folderOf(path);
    const paths = this.folders.get(folder) ?? new Set<string>();
    this.folders.set(folder, paths.add(path));
  }

  delete(path: string): void {
    this.records.delete(path);
    this.folders.get(folderOf(path))?.delete(path);
  }

  in(folder: string): ProtoXQFstatResponse[] {
    return [...(this.folders.get(folder) ?? [])].map((path) => this.records.get(path)!);
  }
}
