import { DestroyRef, Directive, ElementRef, inject } from '@angular/core';

/** Gives a film's memory back as soon as it leaves the page; the browser would keep it until it tidies up. */
@Directive({ selector: 'video[releasesFilm]' })
export class ReleasesFilmDirective {
  constructor() {
    const film = inject<ElementRef<HTMLVideoElement>>(ElementRef).nativeElement;
    inject(DestroyRef).onDestroy(() => {
      film.removeAttribute('src');
      film.load();
    });
  }
}
