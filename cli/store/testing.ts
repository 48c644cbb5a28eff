import assert from 'node:assert/strict';
import { spawnSync } from 'node:child_process';
import { cpSync, mkdtempSync, readFileSync, renameSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Workspace } from '../testing.ts';
import { hashFile } from './disk/digest.ts';
import { statsAt } from './disk/files.ts';
import { objectPath } from './contents/objects.ts';
import type { State } from './state/model.ts';
import { openStore, readState } from './state/state.ts';
import { TreeReader } from './contents/tree.ts';

/** The files of a version as the store has them, in the form of `Workspace.files`. Fails unless all of them are whole. */
export function savedFiles({ root }: Workspace, hash: string): Record<string, string> {
  const store = openStore(root);
  const version = readState(store).versions.get(hash);
  assert.ok(version, `the version ${hash} is lost`);
  const files: Record<string, string> = {};
  for (const [path, item] of new TreeReader(store.folder, true).files(version.tree)) {
    const content = objectPath(store.folder, item.hash);
    assert.equal(hashFile(content), item.hash, `the content of ${path} is damaged`);
    const text = readFileSync(content, 'utf8');
    files[item.executable ? `${path}*` : path] = item.type === 'L' ? `-> ${text}` : text;
  }
  return files;
}

/** Copies a folder over another one, as people merge a backup into theirs: files are replaced, read-only ones too. */
export function copyOver(from: string, to: string): void {
  const makeRoom = (_: string, place: string): boolean => {
    if (!statsAt(place)?.isDirectory()) rmSync(place, { force: true });
    return true;
  };
  cpSync(from, to, { recursive: true, preserveTimestamps: true, filter: makeRoom });
}

/** Copies a folder as it is now. The result copies that over it again. */
export function backUp({ root }: Workspace): () => void {
  const copy = mkdtempSync(join(tmpdir(), 'orvik-backup-'));
  copyOver(root, copy);
  return () => {
    copyOver(copy, root);
    rmSync(copy, { recursive: true });
  };
}

/** Takes the list of a folder of a tree out of the store. The result brings it back. */
export function loseListing({ root }: Workspace, treeOf: (state: State) => string, folder = ''): () => void {
  const store = openStore(root);
  const hash = new TreeReader(store.folder).folderHash(treeOf(readState(store)), folder);
  const path = objectPath(store.folder, hash);
  renameSync(path, `${path}.away`);
  return () => renameSync(`${path}.away`, path);
}

/** Whether the modules in C are missing here for a good reason. */
export const hasNoModules = (): boolean =>
  process.platform !== 'linux' ||
  spawnSync('gcc', ['-xc', '-', '-fsyntax-only'], { input: '#include <stdio.h>' }).status !== 0;
