import { computed, DestroyRef, inject, Injectable, signal } from '@angular/core';
import type { VersionSummary } from '../../backend/index.ts';
import { formatTimeAgo } from '../../core/index.ts';
import type { ProtoGraphStructure } from '../../schema/index.ts';
import { OvkWorkspaceService } from '../../versions/index.ts';
import { NextVersionState } from './next-version-state.ts';
import { TimelineWorkspace } from '../../widgets/index.ts';
import {
  DEFAULT_VERSION_LIST_PADDING,
  getRenderGraphOptions,
  onlyVersionGraph,
  type VersionGraph,
  versionGraphOf,
} from './version-graph.ts';

const GLOW_MS = 3000;
const MINUTE_MS = 60_000;

/** The versions of the workspace, newest first, and the graph that connects them. */
@Injectable()
export class VersionHistoryState {
  private readonly workspace = inject(TimelineWorkspace);
  private readonly nextVersion = inject(NextVersionState);
  private readonly ovkWorkspaceService = inject(OvkWorkspaceService);

  readonly versions = signal<readonly VersionSummary[]>([]);
  private readonly headHash = signal('');
  readonly expanded = signal(true);
  readonly loadingGraph = signal(false);
  /** Whether a version was created just now. */
  readonly newVersionHighlight = signal(false);
  private readonly drawn = signal<{ workdir: string; graph: VersionGraph | undefined }>({
    workdir: '',
    graph: undefined,
  });
  /** Moves on every minute, and every age with it. */
  private readonly now = signal(0);

  readonly isTimelineEmpty = computed(() => !this.versions().length && !this.nextVersion.hasChanges());
  readonly graph = computed((): VersionGraph | undefined => {
    const { workdir, graph } = this.drawn();
    if (workdir !== this.workspace.workdir() || this.isTimelineEmpty()) return undefined;
    return graph?.versionPadding.length === 1 && !this.nextVersion.hasChanges() ? onlyVersionGraph : graph;
  });

  constructor() {
    const minutes = setInterval(() => this.now.update((now) => now + 1), MINUTE_MS);
    inject(DestroyRef).onDestroy(() => clearInterval(minutes));
  }

  /** Takes the list as the store has it now. */
  showVersions(): void {
    const workdir = this.workspace.workdir();
    this.versions.set(this.ovkWorkspaceService.getVersions(workdir));
    this.headHash.set(this.ovkWorkspaceService.getHead(workdir)?.hash ?? '');
  }

  renderGraph(): Promise<void> {
    return this.ovkWorkspaceService.renderGraph(this.workspace.workdir(), getRenderGraphOptions());
  }

  applyGraph(reply: ProtoGraphStructure): void {
    const workdir = this.workspace.workdir();
    const last = this.drawn();
    this.drawn.set({ workdir, graph: versionGraphOf(reply, last.workdir === workdir ? last.graph : undefined) });
  }

  celebrateNewVersion(): void {
    this.newVersionHighlight.set(true);
    setTimeout(() => this.newVersionHighlight.set(false), GLOW_MS);
  }

  isHead({ hash }: VersionSummary): boolean {
    return hash !== '' && hash === this.headHash();
  }

  /** How far a row's text keeps away from the graph, in pixels. */
  indentOf(row: number): number {
    const padding = this.graph()?.versionPadding ?? [];
    return padding[row] ?? padding.at(-1) ?? DEFAULT_VERSION_LIST_PADDING;
  }

  getDate(version: VersionSummary): string {
    this.now();
    return formatTimeAgo(version.getDate());
  }

  toggleVersionsSection(): void {
    this.expanded.update((open) => !open);
  }
}
