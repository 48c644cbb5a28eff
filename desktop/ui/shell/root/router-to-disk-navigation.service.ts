import { Injectable, inject } from '@angular/core';
import { NavigationEnd, PRIMARY_OUTLET, Router } from '@angular/router';
import { DiskNavigationService, rememberEntered } from '../../core/index.ts';

/** Lets a window's address choose the folder it opens on, and tells the host which workspace the window shows. */
@Injectable({ providedIn: 'root' })
export class RouterToDiskNavigationService {
  private readonly router = inject(Router);
  private readonly diskNavigationService = inject(DiskNavigationService);

  constructor() {
    this.onRouterNavigation(this.router.url);
    this.router.events.subscribe((event) => {
      if (!(event instanceof NavigationEnd)) return;
      this.onRouterNavigation(event.urlAfterRedirects);
      this.diskNavigationService.reportWorkspace();
    });
  }

  onRouterNavigation(address: string): void {
    const { root, queryParamMap } = this.router.parseUrl(address);
    const route = root.children[PRIMARY_OUTLET]?.segments.map(({ path }) => path).join('/');
    const folder = queryParamMap.get('cwd');
    if (route !== 'workspace' || !folder) return;
    rememberEntered(...queryParamMap.getAll('entered'));
    void this.diskNavigationService.navigateToDirUIFlow(folder);
  }
}
