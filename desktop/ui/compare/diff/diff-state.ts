import { Injectable } from '@angular/core';
import type { StateContributor, StateFields } from '../../core/index.ts';
import type { DiffModalFile } from './diff-sources.ts';

/** How a flow that shows something ended. */
export const ViewerResult = {
  /** A window was opened and has closed. */
  Shown: 'shown',
  /** The caller can't see a window and got the result itself. */
  Reported: 'reported',
  Empty: 'empty',
  Failed: 'failed',
} as const;
export type ViewerResult = (typeof ViewerResult)[keyof typeof ViewerResult];

/** The details that a comparison reports to a calling program. */
export const DiffDetail = {
  Result: 'diffResult',
  Files: 'diffFiles',
  Title: 'title',
  /** Only where files were left out. */
  TruncatedCount: 'truncatedCount',
} as const;

export interface DiffFileSummary {
  path: string;
  action: string;
  left: string;
  right: string;
  binary: boolean;
}

export const toDiffFileSummaries = (files: readonly DiffModalFile[]): DiffFileSummary[] =>
  files.map((file) => ({
    path: file.displayPath,
    action: file.action,
    left: file.leftLabel,
    right: file.rightLabel,
    binary: file.isBinaryHint,
  }));

/** How many files a snapshot lists. */
const LISTED_FILES = 50;

/** What the diff viewer shows now, or what the last comparison came to. */
@Injectable({ providedIn: 'root' })
export class DiffState implements StateContributor {
  private open = false;
  private title = '';
  private files: readonly DiffModalFile[] = [];
  private viewerTruncatedCount = 0;
  private lastResult: ViewerResult | null = null;

  readonly stateKey = 'app.diff';
  readonly stateDescription =
    'What the diff viewer is currently showing, or what the last diff produced. The file list is the one the viewer was handed — compare it against the CLI to find a flow that built the wrong set.';
  readonly stateFields: StateFields<DiffState> = {
    open: {
      type: 'boolean',
      doc: 'Whether the diff viewer is on screen right now. False also covers a diff that was computed and reported without opening a window — read lastResult to tell them apart.',
    },
    title: {
      type: 'string',
      doc: "The viewer's title, e.g. 'Diff against Have — Changelist 12', which tells which comparison this is. Empty before the first diff of the run.",
    },
    fileCount: {
      type: 'number',
      doc: 'How many files the viewer was handed. This is the number to assert on — `files` below may be capped.',
    },
    files: {
      type: 'array',
      doc: "Up to 50 entries of {path, action, left, right, binary}. `left` and `right` are the revision labels, e.g. 'HAVE #7' and 'WORKING COPY': they carry what the diff is of, which the paths alone do not.",
    },
    filesOmittedFromState: {
      type: 'number',
      doc: "Files present in the viewer but dropped from `files` by this key's own 50-entry cap. Non-zero means `files` is a sample; `fileCount` is still exact.",
    },
    viewerTruncatedCount: {
      type: 'number',
      doc: 'Files that the flow dropped before the viewer saw them, through its own DIFF_MAX_FILES cap. Unlike filesOmittedFromState this is a real limitation, which the user is shown as the note of more files not shown, and no effect of this snapshot.',
    },
    lastResult: {
      type: 'string|null',
      doc: "How the last diff ended: 'shown' (viewer opened), 'reported' (files computed and returned without a window, for a caller that cannot see one), 'empty' (nothing had two sides), 'failed'. Survives the viewer closing, so it answers what the last run did.",
    },
  };

  setOpen(title: string, files: readonly DiffModalFile[], truncatedCount: number): void {
    this.hold(true, title, files, truncatedCount);
  }

  setClosed(result: ViewerResult): void {
    this.open = false;
    this.lastResult = result;
  }

  setResultWithoutViewer(
    result: ViewerResult,
    title: string,
    files: readonly DiffModalFile[],
    truncatedCount = 0,
  ): void {
    this.hold(false, title, files, truncatedCount);
    this.lastResult = result;
  }

  private hold(open: boolean, title: string, files: readonly DiffModalFile[], truncatedCount: number): void {
    this.open = open;
    this.title = title;
    this.files = files;
    this.viewerTruncatedCount = truncatedCount;
  }

  getStateSnapshot() {
    const fileCount = this.files.length;
    return {
      open: this.open,
      title: this.title,
      fileCount,
      files: toDiffFileSummaries(this.files.slice(0, LISTED_FILES)),
      filesOmittedFromState: Math.max(0, fileCount - LISTED_FILES),
      viewerTruncatedCount: this.viewerTruncatedCount,
      lastResult: this.lastResult,
    };
  }
}
