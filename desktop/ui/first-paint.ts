// Runs before the program, which takes much longer to read: the splash shows the first screen as it was the last time.
// The real one takes its place as soon as it is drawn, and does what a person has pressed until then.
import { host, loadTextFileSync } from './core/index.ts';
import { lastScreenFile, PRESSED, thisBuild, type LastScreen } from './shell/frame/last-screen.ts';

function showLastScreen(splash: HTMLElement): void {
  const { build, styles, content } = JSON.parse(loadTextFileSync(lastScreenFile())) as LastScreen;
  if (build !== thisBuild()) return;
  const style = document.createElement('style');
  style.textContent = styles;
  const screen = document.createElement('div');
  screen.className = 'last-screen';
  screen.ariaHidden = 'true';
  screen.innerHTML = content;
  splash.replaceChildren(style, screen);
  splash.addEventListener('click', ({ target }) => {
    splash.querySelector(`[${PRESSED}]`)?.removeAttribute(PRESSED);
    (target as Element).closest('button')?.setAttribute(PRESSED, '');
  });
}

const splash = document.getElementById('vex-splash-screen');
// Any other address leads to another screen, and nobody looks at that of a script run.
if (splash && globalThis.__pageHost && !host().boot.argv.length && ['', '#/'].includes(location.hash)) {
  try {
    showLastScreen(splash);
  } catch {
    // There was no start before this one, or nothing is left of it: the splash stays as it is.
  }
}
