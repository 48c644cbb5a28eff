export const root: string;
export const pinnedNode: string;
export function fail(message: string): never;
export function run(command: string, args: string[], options?: import('node:child_process').SpawnSyncOptions): void;
export function ensureOwn(...folders: string[]): void;
export function installLocked(folder: string, ...choice: string[]): Promise<void>;
export function canMakePackages(): boolean;
export function buildPages(options?: { always?: boolean; quiet?: boolean }): void;
export const buildPrograms: () => void;
