import { signal } from '@angular/core';
import { MaterialInputs } from './material-inputs.ts';
import { DisplayMode, type ExternalAsset } from './viewer/viewer-messages.ts';

/** How 3D scenes are shown, and what the viewer tells of the one that it shows. */
export class SceneDisplay {
  readonly viewportHdr = signal('');
  readonly displayMode = signal<DisplayMode>(DisplayMode.PHONG);
  readonly viewportAutorotate = signal(false);

  readonly externalAssets = signal<readonly ExternalAsset[]>([]);
  /** The texture that lies over the scene. */
  readonly shownTexture = signal<ExternalAsset | null>(null);
  /** The last image that was chosen for a lost one. */
  readonly replaceMissingTexture = signal<{ name: string; path: string } | null>(null);
  readonly pointCloudVertexCount = signal<number | null>(null);
  readonly materialInputs = new MaterialInputs();

  onExternalAssets(assets: readonly ExternalAsset[]): void {
    this.externalAssets.set(assets);
    if (!assets.length) this.backToModel();
  }

  backToModel(): void {
    this.shownTexture.set(null);
  }

  /** The next scene has its own textures, and is looked at in the same way. */
  forgetScene(): void {
    this.onExternalAssets([]);
    this.replaceMissingTexture.set(null);
    this.pointCloudVertexCount.set(null);
  }
}
