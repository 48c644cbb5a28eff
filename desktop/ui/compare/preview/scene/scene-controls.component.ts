/*
 * Offers the surroundings and display modes for a 3D scene and handles clicks on its textures. It
 * holds no state of the scene itself: choices go into the signals of the SceneDisplay that it is
 * given. A click on a texture that was found shows it, while one on a lost texture asks for an
 * image to take its place.
 */
import { Component, computed, inject, input } from '@angular/core';
import { MatTooltip } from '@angular/material/tooltip';
import { NgIcon, provideIcons } from '@ng-icons/core';
import { tablerFolderSearch } from '@ng-icons/tabler-icons';
import { OpenDialogService } from '../../../core/index.ts';
import { OneStopDirective } from '../../../widgets/index.ts';
import { decodeRef } from './decode-ref.ts';
import type { SceneDisplay } from './scene-display.ts';
import { DisplayMode, type ExternalAsset } from './viewer/viewer-messages.ts';

const textureExtensions = ['png', 'jpg', 'jpeg', 'webp', 'tga', 'bmp', 'tif', 'tiff', 'dds', 'hdr', 'exr'];
/** There is nothing between the points that could be drawn otherwise. */
const pointClouds = ['ply', 'pcd'];

const environments = [
  { name: '', label: 'None', picture: '' },
  { name: 'photo_studio', label: 'Photo studio', picture: 'env-studio' },
  { name: 'parched_canal_2k', label: 'Parched canal', picture: 'env-canal' },
  { name: 'ballroom', label: 'Ballroom', picture: 'env-ballroom' },
];

const displayModes = [
  { mode: DisplayMode.PHONG, label: 'Shaded', picture: 'mode-shaded' },
  { mode: DisplayMode.WIREFRAME, label: 'Wireframe', picture: 'mode-wireframe' },
  { mode: DisplayMode.NORMAL, label: 'Normals', picture: 'mode-normals' },
  { mode: DisplayMode.UV, label: 'Texture coordinates', picture: 'mode-uv' },
];

/** What changes how a 3D scene is shown, and the textures that it uses. */
@Component({
  selector: 'scene-controls',
  imports: [MatTooltip, NgIcon, OneStopDirective],
  viewProviders: [provideIcons({ tablerFolderSearch })],
  templateUrl: './scene-controls.component.html',
  styleUrls: ['../preview-parts.css', './scene-controls.component.css'],
})
export class SceneControlsComponent {
  readonly display = input.required<SceneDisplay>();
  readonly extension = input.required<string>();

  /**
   * The template reaches only members of the class, so the constants and the function of the
   * module are repeated here.
   */
  protected readonly environments = environments;
  protected readonly displayModes = displayModes;
  protected readonly decodeRef = decodeRef;
  /**
   * The extension is compared as it is, so it has to come in lower case and without a dot.
   */
  protected readonly showDisplayMode = computed(() => !pointClouds.includes(this.extension()));
  private readonly openDialogService = inject(OpenDialogService);

  protected async onAssetClick(asset: ExternalAsset): Promise<void> {
    // Both are needed: an asset marked as found but without a path is treated as missing, and the
    // person is asked for a file.
    if (asset.found && asset.absPath) this.display().shownTexture.set(asset);
    else await this.onMissingAssetClick(asset);
  }

  private async onMissingAssetClick({ name }: ExternalAsset): Promise<void> {
    const chosen = await this.openDialogService.showBlockingOpenDialog({
      title: `Select replacement for ${name}`,
      filters: [{ name: 'Images', extensions: textureExtensions }],
    });
    // Nothing chosen leaves path undefined, and the last replacement stays as it was.
    const path = chosen?.[0];
    // The texture is named by its name, not by its reference. Each choice sets a new object, so
    // the signal tells its readers even when the same image is chosen twice.
    if (path) this.display().replaceMissingTexture.set({ name, path });
  }
}
