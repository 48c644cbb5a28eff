import { inject, Injectable } from '@angular/core';
import { errorToMessage } from '../../backend/index.ts';
import { joinPath, LoggerService, ProfilePathService, SharedListFile } from '../../core/index.ts';

interface CharsetEntry {
  xqport: string;
  xqcharset: string;
}

const isEntry = (value: unknown): value is CharsetEntry => {
  const entry = value as Partial<CharsetEntry> | null;
  return typeof entry?.xqport === 'string' && typeof entry.xqcharset === 'string';
};

/** The character set that each server is spoken to in. The back end reads the same file. */
@Injectable({ providedIn: 'root' })
export class CharsetService {
  private readonly logger = inject(LoggerService).getOrCreateLogger();
  private readonly file = new SharedListFile<[string, string]>(
    joinPath(inject(ProfilePathService).getProfilePath(), 'xqcharsets.json'),
    (parsed) => (parsed as unknown[]).filter(isEntry).map(({ xqport, xqcharset }) => [xqport, xqcharset]),
    (charsets) => charsets.map(([xqport, xqcharset]): CharsetEntry => ({ xqport, xqcharset })),
  );
  private charsets = new Map<string, string>();
  /** What changed here since the file was last written; null stands for a removed server. */
  private readonly unsaved = new Map<string, string | null>();
  /** Servers whose unsaved value nobody chose: what the file says by then counts for more. */
  private readonly hearsay = new Set<string>();
  private loaded: Promise<void> | undefined;

  init(): Promise<void> {
    return (this.loaded ??= this.load());
  }

  /** The stored one, which may be the empty text; null for a server without an entry. */
  getCharset(server: string): string | null {
    return this.charsets.get(server) ?? null;
  }

  /** Until the file is written next, only this window knows it. */
  setCharset(server: string, charset: string): void {
    if (this.charsets.get(server) === charset) return;
    this.charsets.set(server, charset);
    this.unsaved.set(server, charset);
    this.hearsay.add(server);
  }

  async setCharsetAndWrite(server: string, charset: string): Promise<void> {
    this.charsets.set(server, charset);
    await this.write(server, charset);
  }

  async removeCharset(server: string): Promise<void> {
    if (this.charsets.delete(server)) await this.write(server, null);
  }

  private async load(): Promise<void> {
    try {
      const stored = await this.file.load();
      this.charsets = new Map([...(stored ?? []), ...this.charsets]);
    } catch (error) {
      this.logger.error(`Failed to load charsets: ${errorToMessage(error)}`);
    }
  }

  /** Other windows write the file too: their servers stay as they stand there. */
  private async write(chosenFor: string, choice: string | null): Promise<void> {
    this.unsaved.set(chosenFor, choice);
    this.hearsay.delete(chosenFor);
    let saved = new Map<string, string | null>();
    try {
      await this.file.change(
        () => [],
        (stored) => {
          saved = new Map(this.unsaved);
          this.charsets = new Map(stored);
          for (const [server, charset] of saved)
            if (charset === null) this.charsets.delete(server);
            else if (!this.hearsay.has(server) || !this.charsets.has(server)) this.charsets.set(server, charset);
          return [...this.charsets];
        },
      );
    } catch (error) {
      this.logger.error(`Failed to save charsets: ${errorToMessage(error)}`);
      return;
    }
    for (const [server, charset] of saved) if (this.unsaved.get(server) === charset) this.unsaved.delete(server);
  }
}
