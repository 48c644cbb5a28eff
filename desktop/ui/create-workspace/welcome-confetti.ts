import { devAlert } from '../core/index.ts';

/** By then the new workspace is on screen. */
const UNTIL_WELCOME_MS = 500;

/** Celebrates a new workspace above its welcome, if it shows one. */
export function scheduleWelcomeConfetti(): void {
  // This page may have gone by then.
  const page = document;
  setTimeout(() => void celebrate(page), UNTIL_WELCOME_MS);
}

async function celebrate(page: Document): Promise<void> {
  const [welcome, ...others] = page.querySelectorAll('[id="welcome"]');
  if (others.length) return devAlert('more than one welcome item found');
  if (!welcome) return;
  const { default: confetti } = await import('canvas-confetti');
  const { left, top, width, height } = welcome.getBoundingClientRect();
  void confetti({
    origin: { x: (left + width / 2) / window.innerWidth, y: (top + height / 2) / window.innerHeight },
    particleCount: 100,
    spread: 60,
    decay: 0.92,
    scalar: 1.1,
    ticks: 150,
    shapes: [confetti.shapeFromPath({ path: 'M0 10 L5 0 L10 10z' })],
    disableForReducedMotion: true,
  });
}
