import { AsyncPipe } from '@angular/common';
import { Component, inject, signal } from '@angular/core';
import { toSignal } from '@angular/core/rxjs-interop';
import { NavigationEnd, Router } from '@angular/router';
import { provideIcons } from '@ng-icons/core';
import { featherHardDrive, featherX } from '@ng-icons/feather-icons';
import {
  tablerBook,
  tablerBrandDiscord,
  tablerBrandDropbox,
  tablerBrandGoogleDrive,
  tablerDeviceDesktop,
  tablerDeviceSdCard,
  tablerDeviceUsb,
  tablerEye,
  tablerEyeOff,
  tablerFileDownload,
  tablerFileText,
  tablerFolder,
  tablerFolderPlus,
  tablerHome,
  tablerLayoutDashboard,
  tablerMail,
  tablerMessageCircle,
  tablerMovie,
  tablerMusic,
  tablerPhoto,
  tablerRefresh,
} from '@ng-icons/tabler-icons';
import { filter, map, startWith } from 'rxjs';
import { ChatPanelStateService } from '../../ai/index.ts';
import {
  AppViewUIFlowService,
  CHAT_FLAG,
  DiskNavigationService,
  FavoritesService,
  FeatureFlagsService,
  IconButtonComponent,
  NO_ADDRESS,
  NamedTooltipDirective,
  OutsideLinks,
  COMMUNITY_URL,
  SUPPORT_EMAIL,
  SystemService,
  VolumesService,
  basename,
  consume,
  swallowSecondClick,
  tidyPath,
  type CloudFolder,
  type Favorite,
} from '../../core/index.ts';
import { CreateWorkspaceFlow, OneStopDirective, orvikMark } from '../../widgets/index.ts';
import { WorkspacesService, trimWorkspaceName, type RecentWorkspace } from '../workspaces.service.ts';
import { PlaceComponent } from './place.component.ts';
import type { PopoverRef } from './popover-ref.ts';
import { PopoverService } from './popover.service.ts';
import { CLOUD_SERVICE_ICONS, FAVORITE_FOLDER_ICONS, volumeIcon } from './sidebar-icons.ts';

/** The shortest turn of the refresh icon that the eye takes for one. */
const shortestSpin = 1500;

/** The way between the screens and places of the program. */
@Component({
  selector: 'app-sidebar',
  imports: [AsyncPipe, IconButtonComponent, NamedTooltipDirective, OneStopDirective, PlaceComponent],
  viewProviders: [
    provideIcons({
      featherHardDrive,
      featherX,
      orvikMark,
      tablerBook,
      tablerBrandDiscord,
      tablerBrandDropbox,
      tablerBrandGoogleDrive,
      tablerDeviceDesktop,
      tablerDeviceSdCard,
      tablerDeviceUsb,
      tablerEye,
      tablerEyeOff,
      tablerFileDownload,
      tablerFileText,
      tablerFolder,
      tablerFolderPlus,
      tablerHome,
      tablerLayoutDashboard,
      tablerMail,
      tablerMessageCircle,
      tablerMovie,
      tablerMusic,
      tablerPhoto,
      tablerRefresh,
    }),
  ],
  templateUrl: './sidebar.component.html',
  styles: `
    :host {
      display: contents;
    }
  `,
})
export class SidebarComponent {
  private readonly router = inject(Router);
  private readonly diskNavigationService = inject(DiskNavigationService);
  private readonly appViewUIFlowService = inject(AppViewUIFlowService);
  private readonly favoritesService = inject(FavoritesService);
  private readonly volumesService = inject(VolumesService);
  private readonly workspacesService = inject(WorkspacesService);
  private readonly systemService = inject(SystemService);
  private readonly links = inject(OutsideLinks);
  private readonly popover = inject(PopoverService);
  private readonly createWorkspaceFlow = inject(CreateWorkspaceFlow);
  private readonly claudeChatPanelStateService = inject(ChatPanelStateService);

  protected readonly favorites = toSignal(this.favoritesService.favorites$, { initialValue: [] });
  protected readonly volumes = toSignal(this.volumesService.volumes$, { initialValue: [] });
  protected readonly cloudVolumes = toSignal(this.volumesService.cloudVolumes$, { initialValue: [] });
  protected readonly cloudVolumesHidden = toSignal(this.volumesService.cloudVolumesHidden$);
  protected readonly workspaces = toSignal(this.workspacesService.workspaces$, { initialValue: [] });

  private readonly activeNav = toSignal(this.diskNavigationService.onNavigateDir$, {
    initialValue: this.diskNavigationService.getCurrentNavigation(),
  });
  private readonly address = toSignal(
    this.router.events.pipe(
      filter((event) => event instanceof NavigationEnd),
      map((event) => event.urlAfterRedirects),
      startWith(this.router.url),
    ),
  );

  protected readonly listing = signal(false);
  protected readonly refreshing = signal(false);
  private emojiPopover?: PopoverRef;

  protected readonly basename = basename;
  protected readonly trimWorkspaceName = trimWorkspaceName;
  protected readonly volumeIcon = volumeIcon;

  protected favoriteIcon(path: string): string {
    return FAVORITE_FOLDER_ICONS[basename(path).toLowerCase()] ?? 'tablerFolder';
  }

  protected cloudIcon(name: string): string | undefined {
    return CLOUD_SERVICE_ICONS[name.toLowerCase()];
  }

  protected isDashboardActive(): boolean {
    // The welcome screen leads there with a query.
    return this.address()?.split('?')[0] === '/';
  }

  protected isCurrentFolder(path: string): boolean {
    return this.isOnWorkspaceRoute() && this.activeNav().absPath === folderOf(path);
  }

  protected isCurrentWorkspace({ workdir }: RecentWorkspace): boolean {
    return this.isOnWorkspaceRoute() && this.activeNav().workspacePath === tidyPath(workdir);
  }

  private isOnWorkspaceRoute(): boolean {
    return this.address() === '/workspace';
  }

  protected goToDashboard(): void {
    void this.appViewUIFlowService.navigateToScreenUIFlow('/');
  }

  protected navigate(path: string): void {
    void this.diskNavigationService.navigateToDirUIFlow(path);
  }

  protected async openFavorite(favorite: Favorite): Promise<void> {
    // Going there says what is wrong.
    await this.favoritesService.prepare(favorite).catch(() => undefined);
    this.navigate(favorite.path);
  }

  protected createWorkspace(event: Event): void {
    consume(event);
    void this.createWorkspaceFlow.createWorkspaceAction();
  }

  protected removeFavorite({ path }: Favorite): void {
    void this.favoritesService.removeFavorite(path);
  }

  protected hideCloudVolume({ path }: CloudFolder): void {
    void this.volumesService.hideCloudVolume(path);
  }

  protected unhideCloudVolumes(event: Event): void {
    consume(event);
    void this.volumesService.unhideCloudVolumes();
  }

  protected async refreshVolumes(event: Event): Promise<void> {
    consume(event);
    if (this.listing()) return;
    this.listing.set(true);
    this.refreshing.set(true);
    const spun = new Promise((resolve) => setTimeout(resolve, shortestSpin));
    await this.volumesService.refreshVolumes();
    this.listing.set(false);
    await spun;
    this.refreshing.set(this.listing());
  }

  protected removeWorkspace({ workdir }: RecentWorkspace): void {
    void this.workspacesService.removeWorkspace(workdir);
  }

  protected async changeEmoji(event: Event, workspace: RecentWorkspace): Promise<void> {
    consume(event);
    // The picker is yet to load.
    swallowSecondClick();
    const origin = event.currentTarget as HTMLElement;
    this.emojiPopover?.close();
    const { EmojiPickerComponent } = await import('./emoji-picker.component.ts');
    this.emojiPopover = this.popover.open({
      origin,
      content: EmojiPickerComponent,
      data: { workspace },
      offsetX: 48,
      offsetY: 12,
      position: [
        { originX: 'center', originY: 'top', overlayX: 'center', overlayY: 'bottom' },
        { originX: 'end', originY: 'bottom', overlayX: 'end', overlayY: 'top' },
      ],
    });
    this.emojiPopover.afterClosed$.subscribe(({ data }) => {
      this.emojiPopover = undefined;
      if (typeof data === 'string') void this.workspacesService.updateEmoji(workspace, data);
    });
  }

  protected readonly outside = { community: COMMUNITY_URL, supportEmail: SUPPORT_EMAIL };
  protected readonly noAddress = NO_ADDRESS;

  protected readonly hasChat = inject(FeatureFlagsService).follow(CHAT_FLAG);
  protected readonly isChatOpen = toSignal(this.claudeChatPanelStateService.isOpen$);

  protected toggleChat(): void {
    this.claudeChatPanelStateService.toggle();
  }

  protected openDiscord(): void {
    this.links.openCommunity();
  }

  protected openDocs(): void {
    this.links.openDocs();
  }

  protected copySupportEmail(event: Event): void {
    consume(event);
    void this.systemService.copyTextToClipboard(event.currentTarget as HTMLElement, 'copy-email', SUPPORT_EMAIL);
  }
}

/** A drive is listed by its letter alone, but the window stands in its root. */
const folderOf = (path: string): string => (/^[a-z]:$/i.test(path) ? `${path}/` : tidyPath(path));
