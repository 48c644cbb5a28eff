import { Injectable, inject } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { BehaviorSubject, type Observable, Subject } from 'rxjs';
import { cmdDescribeRepo, resolveCommonDir } from '../backend/index.ts';
import {
  ProfilePathService,
  SharedListFile,
  basename,
  canonicalPath,
  joinPath,
  readFileHead,
  saveStoreFile,
  shareNews,
  tidyPath,
  type WorkdirValue,
} from '../core/index.ts';
import { OvkWorkspaceService } from '../versions/index.ts';
import { lettersOf } from '../widgets/index.ts';

export interface RecentWorkspace {
  name: string;
  /** The folder as it was first given. */
  workdir: string;
  emoji: BehaviorSubject<string>;
}

type StoredWorkspace = Pick<RecentWorkspace, 'name' | 'workdir'>;

const rocket = '\u{1F680}';
const questionMark = '\u{2754}';

/** The workspaces that were opened on this machine, the newest addition first. */
@Injectable({ providedIn: 'root' })
export class WorkspacesService {
  /** By canonical folder. */
  private entries = new Map<string, RecentWorkspace>();
  private readonly workspaces = new BehaviorSubject<RecentWorkspace[]>([]);
  readonly workspaces$: Observable<RecentWorkspace[]> = this.workspaces;

  private readonly stores = inject(OvkWorkspaceService);
  private readonly changed = new Subject<void>();
  private loaded = false;
  /** The file listed folders alone, as it did long ago. */
  private hasOldForm = false;
  private readonly file = new SharedListFile<StoredWorkspace>(
    joinPath(inject(ProfilePathService).getProfilePath(), 'workspaces.json'),
    (content) => this.read(content),
    (entries) => entries.map(({ name, workdir }) => ({ name, workdir })),
  );

  constructor() {
    this.stores.onFinishRepoLoad$.pipe(takeUntilDestroyed()).subscribe((load) => this.onFinishLoadRepo(load));
  }

  async init(): Promise<void> {
    if (this.loaded) return;
    try {
      const stored = await this.file.load();
      this.show(stored ?? [], questionMark);
      if (!stored || this.hasOldForm) await this.file.save(stored ?? []);
    } catch (error) {
      // The list goes on as it is, and the file stays for whoever can mend it.
      console.warn("The recent workspaces couldn't be read.", error);
    }
    this.loaded = true;
  }

  /** From now on the list follows what other windows do to it, for as long as this one is open. */
  listen(): void {
    shareNews('workspaces', this.changed, () => void this.readAnew());
  }

  private async readAnew(): Promise<void> {
    const stored = await this.file.load().catch(() => undefined);
    if (!stored) return;
    this.show(stored, rocket);
    for (const entry of this.entries.values()) void readEmoji(entry, entry.emoji.value || rocket);
  }

  /** Other windows can read a change as soon as it is in the file. */
  private async change(edit: (stored: StoredWorkspace[]) => StoredWorkspace[] | undefined): Promise<void> {
    await this.file.change(() => this.workspaces.value, edit);
    this.changed.next();
  }

  getWorkspaces(): ReadonlyMap<string, RecentWorkspace> {
    return this.entries;
  }

  /** A workspace that is listed already stays where it stands. */
  async addWorkspace(name: string, workdir: string): Promise<void> {
    const key = canonicalPath(workdir);
    if (this.entries.has(key)) return;
    await this.change((stored) => {
      const isNew = !stored.some((entry) => canonicalPath(entry.workdir) === key);
      const entries = isNew ? [{ name: shortened(name), workdir }, ...stored] : stored;
      this.show(entries, rocket);
      return isNew ? entries : undefined;
    });
  }

  async addUknownWorkspace(workdir: string): Promise<void> {
    if (!this.entries.has(canonicalPath(workdir))) await this.addWorkspace(await getNameForWorkspace(workdir), workdir);
  }

  async removeWorkspace(workdir: string): Promise<void> {
    const key = canonicalPath(workdir);
    if (!this.entries.has(key)) return;
    await this.change((stored) => {
      const entries = stored.filter((entry) => canonicalPath(entry.workdir) !== key);
      this.show(entries, questionMark);
      return entries;
    });
  }

  async updateEmoji(entry: RecentWorkspace, emoji: string): Promise<void> {
    const folder = await resolveCommonDir(entry.workdir).catch(() => undefined);
    if (!folder) return;
    await saveStoreFile(joinPath(folder, 'icon'), emoji.trim());
    entry.emoji.next(emoji);
    this.changed.next();
  }

  private onFinishLoadRepo(load: WorkdirValue<unknown>): void {
    const workdir = load.getCwd();
    if (load.getContents() || !this.stores.isLoaded(workdir)) return;
    const name = this.stores.getName(workdir);
    const adding = name ? this.addWorkspace(name, workdir) : this.addUknownWorkspace(workdir);
    adding.catch((error: unknown) => console.warn("A workspace couldn't be added to the recent ones.", error));
  }

  /** Entries that were shown before keep their emoji; the others read theirs, or show `glyph` when they have none. */
  private show(stored: StoredWorkspace[], glyph: string): void {
    const entries = new Map<string, RecentWorkspace>();
    for (const { name, workdir } of stored) {
      const key = canonicalPath(workdir);
      const known = this.entries.get(key);
      const entry = known?.name === name ? known : { name, workdir, emoji: new BehaviorSubject('') };
      if (entry !== known) void readEmoji(entry, glyph);
      entries.set(key, entry);
    }
    this.entries = entries;
    this.workspaces.next([...entries.values()]);
  }

  private read(content: unknown): StoredWorkspace[] | Promise<StoredWorkspace[]> {
    if (!Array.isArray(content)) throw new Error("The recent workspaces aren't a list.");
    this.hasOldForm = content.length > 0 && content.every((entry) => typeof entry === 'string');
    if (this.hasOldForm) {
      const folders = content as string[];
      return Promise.all(
        folders.map(async (workdir) => ({ name: shortened(await getNameForWorkspace(workdir)), workdir })),
      );
    }
    const entries = content as Partial<StoredWorkspace>[];
    if (entries.some((entry) => typeof entry?.workdir !== 'string')) throw new Error('An entry has no folder.');
    return entries.map(({ name = '', workdir = '' }) => ({ name: shortened(name), workdir }));
  }
}

/** More than any list shows. */
const mostLetters = 100;

/** A workspace from elsewhere may have a name of millions of letters, which no page could lay out. */
function shortened(name: string): string {
  const letters = lettersOf(name.slice(0, 20 * mostLetters));
  return letters.slice(0, mostLetters).join('') + (letters.length > mostLetters ? '…' : '');
}

/** The name to show: the workspace's own, else that of its folder. */
export const trimWorkspaceName = ({ name, workdir }: StoredWorkspace): string => name || basename(workdir);

async function getNameForWorkspace(folder: string): Promise<string> {
  const repo = await cmdDescribeRepo(folder).catch(() => undefined);
  const name = repo?.getInfo()?.getWorkspace()?.getName();
  return name?.trim() ? name : tidyPath(folder).split('/').filter(Boolean).at(-1)!;
}

/** No letter takes more. */
const mostBytesOfEmoji = 64;

/** A workspace whose own folder is gone shows a question mark. One from elsewhere may bring any text as its icon. */
async function readEmoji({ workdir, emoji }: RecentWorkspace, glyph: string): Promise<void> {
  const folder = await resolveCommonDir(workdir).catch(() => undefined);
  if (!folder) return emoji.next(questionMark);
  const stored = await readFileHead(joinPath(folder, 'icon'), mostBytesOfEmoji).catch(() => undefined);
  emoji.next(lettersOf(new TextDecoder().decode(stored).trim())[0] ?? glyph);
}
