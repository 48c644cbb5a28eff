import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { X11Display } from '../x11-display.ts';

/** A screen of the test's own with a window manager; this process and what it starts show their windows there. */
export async function startScreen(): Promise<Disposable & { display: X11Display }> {
  const server = spawn('Xvfb', ['-displayfd', '1', '-screen', '0', '1600x1000x24'], {
    stdio: ['ignore', 'pipe', 'ignore'],
  });
  const former = process.env['DISPLAY'];
  process.env['DISPLAY'] = `:${String((await once(server.stdout, 'data'))[0]).trim()}`;
  const manager = spawn('openbox', { stdio: 'ignore' });
  const display = await X11Display.connect();
  return {
    display,
    [Symbol.dispose]() {
      display.close();
      manager.kill();
      server.kill();
      if (former === undefined) delete process.env['DISPLAY'];
      else process.env['DISPLAY'] = former;
    },
  };
}
