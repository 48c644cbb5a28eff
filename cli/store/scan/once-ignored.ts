import type { Stats } from 'node:fs';
import { obstacleAt } from '../disk/files.ts';
import { Rules } from './rules.ts';

/** Patterns that a command has taken out of the ignore file, as they count for the current version: see lifted.ts. */
export interface LiftedHere {
  until: number;
  /** In a copy of the workspace, the mtimes of what was made in the original after the patterns had gone. */
  made: [after: number, before: number];
  patterns: string;
  /** Those of them to which the folder can return. */
  named: string;
}

/**
 * What was ignored until a command has replaced the ignore file. Such files are in no version, so the folder may have the only
 * copy: docs/versions-and-server.md says what must hold for them. Whoever lists, opens or replaces files asks here.
 */
export class OnceIgnored {
  private readonly root: string;
  private readonly rules: Rules;
  private readonly lifted: (Pick<LiftedHere, 'until' | 'made'> & { all: Rules; named: Rules })[];

  /** `rules` are those of today. */
  constructor(root: string, rules: Rules, lifted: readonly LiftedHere[]) {
    this.root = root;
    this.rules = rules;
    this.lifted = lifted.map(({ until, made, patterns, named }) => ({
      until,
      made,
      all: new Rules([], patterns),
      named: new Rules([], named),
    }));
  }

  /** Whether a path was ever ignored so. What lies there may be listed nowhere. */
  has(path: string): boolean {
    return this.naming(path).length > 0;
  }

  private naming(path: string): typeof this.lifted {
    return this.lifted.filter(({ all }) => all.isIgnored(path, false));
  }

  /**
   * Whether a path counts as ignored, as before the folder went back, since nobody has touched it. The ignore file can take it
   * in again.
   */
  isStillIgnored(path: string, stats: Stats): boolean {
    const isFolder = stats.isDirectory();
    // The ctime of a folder is new with each file in it.
    const time = isFolder ? stats.birthtimeMs : stats.ctimeMs;
    const wasNamed = this.lifted.some(
      ({ until, made, named }) =>
        time <= until && (isFolder || !isBetween(stats.mtimeMs, made)) && named.isIgnored(path, isFolder),
    );
    return wasNamed && !this.rules.takesIn(isFolder ? `${path}/` : path);
  }

  /**
   * Whether a file may have no other copy: it was ignored, and nobody has made it anew since. Whoever only tags or moves it, or
   * copies the workspace, gives it a new ctime, or a new mtime. So does whoever puts an old copy in the place of a saved file,
   * which is a change like any other: the file is younger then.
   */
  isOnlyCopy(path: string, isSaved: boolean): boolean {
    const lifted = this.naming(path);
    const stats = lifted.length ? obstacleAt(this.root, path) : undefined;
    if (!stats) return false;
    const written = isSaved ? Math.max(stats.mtimeMs, stats.birthtimeMs) : stats.mtimeMs;
    const time = Math.min(written, stats.ctimeMs);
    return lifted.some(({ until, made }) => time <= until && !isBetween(stats.mtimeMs, made));
  }
}

const isBetween = (time: number, [after, before]: LiftedHere['made']): boolean => after < time && time < before;
