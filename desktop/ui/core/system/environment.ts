import { host } from './host.ts';

/** A variable of the environment, or the empty text. Windows doesn't care how its name is written. */
export function environmentValue(name: string): string {
  const { env, platform } = host().boot;
  if (platform !== 'win32') return env[name] ?? '';
  return Object.entries(env).find(([key]) => key.toUpperCase() === name.toUpperCase())?.[1] ?? '';
}
