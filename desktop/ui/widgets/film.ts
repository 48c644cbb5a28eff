// Films in the grid show their first picture and run under the pointer: many at once would hold up the scrolling.
const filmOf = (event: MouseEvent): HTMLVideoElement => event.currentTarget as HTMLVideoElement;

export function play(event: MouseEvent): void {
  // A film that the browser can't show stays still.
  filmOf(event)
    .play()
    .catch(() => {});
}

export function pause(event: MouseEvent): void {
  filmOf(event).pause();
}

/** Moves the film to where the pointer is on it. */
export function scrub(event: MouseEvent): void {
  const film = filmOf(event);
  const { left, width } = film.getBoundingClientRect();
  if (!Number.isFinite(film.duration)) film.currentTime = 0;
  else if (width > 0) film.currentTime = (film.duration * (event.clientX - left)) / width;
}
