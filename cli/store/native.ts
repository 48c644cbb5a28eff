import { join } from 'node:path';

/** A function that is written in C; nothing where no compiler was there for it. */
export function loadNative<F>(name: string): F | undefined {
  const module = { exports: {} };
  try {
    process.dlopen(module, join(import.meta.dirname, `../dist/${name}.node`));
    return module.exports as F;
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'ERR_DLOPEN_FAILED') throw error;
    return undefined;
  }
}
