import { computed, signal } from '@angular/core';
import type { ProtoXQDepotResponse, ProtoXQStreamResponse } from '../../schema/index.ts';

export interface DepotEntry {
  name: string;
  type: string;
  /** Only depots of streams can hold a new workspace. */
  isStream: boolean;
}

/** Asks the server of the dialog. */
export interface DepotSource {
  listDepots(): Promise<ProtoXQDepotResponse[]>;
  listStreams(depot: string): Promise<ProtoXQStreamResponse[]>;
}

/** The depot and the stream of a new workspace: what the server has of them, and what people type or pick. */
export class DepotStreamChoice {
  private readonly source: DepotSource;
  private readonly onFailure: (error: unknown) => void;

  readonly depotName = signal('');
  readonly streamName = signal('');
  readonly loadingDepot = signal(false);
  readonly loadingStreams = signal(false);
  readonly openList = signal<'depot' | 'stream' | undefined>(undefined);

  private readonly depots = signal<readonly DepotEntry[]>([]);
  private readonly streams = signal<readonly string[]>([]);
  /** A depot that was picked doesn't narrow its own list. */
  private readonly depotFilter = signal('');
  private readonly streamFilter = signal('');

  readonly filteredDepots = computed(() => {
    const text = this.depotFilter().toLowerCase();
    return this.depots().filter(({ name }) => name.toLowerCase().startsWith(text));
  });
  readonly filteredStreamList = computed(() => {
    const text = this.streamFilter().toLowerCase();
    return this.streams().filter((path) => path.toLowerCase().includes(text));
  });

  constructor(source: DepotSource, onFailure: (error: unknown) => void) {
    this.source = source;
    this.onFailure = onFailure;
  }

  async loadDepots(): Promise<void> {
    this.loadingDepot.set(true);
    try {
      const found = await this.source.listDepots();
      this.depots.set(
        found.map((depot) => ({
          name: depot.getName(),
          type: depot.getType(),
          isStream: depot.getType() === 'stream',
        })),
      );
    } catch (error) {
      this.depotName.set('');
      this.depots.set([]);
      this.onFailure(error);
    } finally {
      this.loadingDepot.set(false);
    }
  }

  /** The answer for a depot that was left in the meantime is dropped. */
  async loadStreams(): Promise<void> {
    const depot = this.depotName();
    if (!depot) return;
    this.loadingStreams.set(true);
    try {
      const found = await this.source.listStreams(depot);
      if (depot === this.depotName()) this.streams.set(found.map((stream) => stream.getStream()));
    } catch (error) {
      if (depot === this.depotName()) this.forgetStreams();
      this.onFailure(error);
    } finally {
      this.loadingStreams.set(false);
    }
  }

  typeDepot(text: string): void {
    this.depotName.set(text);
    this.depotFilter.set(text);
    this.openList.set('depot');
    this.forgetStreams();
  }

  selectDepot(name: string): void {
    if (name !== this.depotName()) this.forgetStreams();
    this.depotName.set(name);
    this.depotFilter.set('');
    this.openList.set(undefined);
    void this.loadStreams();
  }

  /** Takes the first depot that fits what was typed. */
  completeDepot(): void {
    const [first] = this.filteredDepots();
    if (first) this.selectDepot(first.name);
  }

  toggleDepots(): void {
    this.openList.update((open) => (open === 'depot' ? undefined : 'depot'));
  }

  typeStream(text: string): void {
    this.streamName.set(text);
    this.streamFilter.set(text);
    this.openList.set('stream');
  }

  selectStream(path: string): void {
    this.streamName.set(path);
    this.streamFilter.set('');
    this.openList.set(undefined);
  }

  completeStream(): void {
    const [first] = this.filteredStreamList();
    if (first) this.selectStream(first);
  }

  toggleStreams(): void {
    if (this.openList() === 'stream') return this.closeLists();
    this.openList.set('stream');
    if (!this.streams().length && !this.loadingStreams()) void this.loadStreams();
  }

  closeLists(): void {
    this.openList.set(undefined);
  }

  private forgetStreams(): void {
    this.streamName.set('');
    this.streamFilter.set('');
    this.streams.set([]);
  }
}
