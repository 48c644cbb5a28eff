import type { BootRecord } from '../../../app/shared/bridge.ts';
import { shortcutKey } from '../../core/index.ts';

export type WindowKeyAction = 'back' | 'forward' | 'newWindow' | 'nothing';

type Pressed = Pick<KeyboardEvent, 'key' | 'code' | 'ctrlKey' | 'metaKey' | 'altKey' | 'shiftKey'>;

/** What a key means to the window as a whole; undefined leaves it to the page and the browser. */
export function windowKeyAction(
  pressed: Pressed,
  { platform, packaged }: Pick<BootRecord, 'platform' | 'packaged'>,
): WindowKeyAction | undefined {
  const { ctrlKey, metaKey, altKey, shiftKey } = pressed;
  const mac = platform === 'darwin';
  switch (shortcutKey(pressed)) {
    case 'Backspace':
      return platform === 'win32' ? 'back' : undefined;
    case 'KeyI':
      // The browser would open its own developer tools.
      return (mac ? packaged && metaKey && altKey : ctrlKey && shiftKey) ? 'nothing' : undefined;
    case 'KeyN':
      return (mac ? metaKey : ctrlKey) && !shiftKey && !altKey ? 'newWindow' : undefined;
    case 'BracketRight':
      return mac && metaKey ? 'forward' : undefined;
    case 'BracketLeft':
      return mac && metaKey ? 'back' : undefined;
    default:
      return undefined;
  }
}
