import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

export interface Play {
  /** Written to standard output: bytes, or pieces with a moment between them. */
  stdout?: Uint8Array | string | string[];
  stderr?: string;
  /** The end: an exit code, or the signal that the program sends itself. */
  ends?: number | 'KILL' | 'TERM';
}

/** A small real program that plays the back end. */
export class StandIn {
  readonly folder = mkdtempSync(join(tmpdir(), 'stand-in-'));
  readonly path = join(this.folder, 'orvik');

  /** Decides what the next runs do; every run first reads its standard input whole. */
  play({ stdout = '', stderr = '', ends = 0 }: Play): void {
    const pieces = Array.isArray(stdout) ? stdout : [stdout];
    pieces.forEach((piece, i) => writeFileSync(join(this.folder, `out${i}`), piece));
    writeFileSync(join(this.folder, 'err'), stderr);
    const script = [
      '#!/bin/sh',
      `cd '${this.folder}'`,
      `printf '%s\\n' "$@" > argv`,
      'env > env',
      'cat > input',
      ...pieces.flatMap((_, i) => [`cat out${i}`, 'sleep 0.02']).slice(0, -1),
      'cat err >&2',
      typeof ends === 'number' ? `exit ${ends}` : `kill -${ends} $$`,
    ];
    writeFileSync(this.path, script.join('\n'), { mode: 0o755 });
  }

  /** What the last run was given. */
  get given(): { argv: string[]; input: string; env: string } {
    const read = (name: string): string => readFileSync(join(this.folder, name), 'utf8');
    return { argv: read('argv').trimEnd().split('\n'), input: read('input'), env: read('env') };
  }

  get wasRun(): boolean {
    return existsSync(join(this.folder, 'argv'));
  }

  remove(): void {
    rmSync(this.folder, { recursive: true });
  }
}

/** A reply as the back end frames it. */
export function frame(
  header: { serializeBinary(): Uint8Array },
  body: { serializeBinary(): Uint8Array },
): Uint8Array<ArrayBuffer> {
  const parts = [header.serializeBinary(), body.serializeBinary()].flatMap((part) => {
    const length = Buffer.alloc(4);
    length.writeUInt32LE(part.length);
    return [length, part];
  });
  // Node keeps small buffers together; a reply's memory must be its own.
  return new Uint8Array(Buffer.concat(parts));
}
