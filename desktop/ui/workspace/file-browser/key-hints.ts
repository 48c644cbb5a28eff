import { host } from '../../core/index.ts';

const macSigns: Readonly<Record<string, string>> = { Ctrl: '⌘', Command: '⌘', Shift: '⇧', Down: '↓', Backspace: '⌫' };

/** How the system writes a key beside a menu entry. "Ctrl" stands for Command on a Mac. */
export function keyHint(onMac: string, elsewhere = onMac): string {
  if (host().boot.platform !== 'darwin') return elsewhere;
  const parts = onMac.split('+');
  return parts.map((part) => macSigns[part] ?? part).join('');
}
