import {
  afterNextRender,
  Component,
  computed,
  DestroyRef,
  effect,
  type ElementRef,
  inject,
  input,
  output,
  signal,
  untracked,
  viewChild,
} from '@angular/core';
import { errorToMessage } from '../../../backend/index.ts';
import { extensionOf, lstatMany, parentPath, SystemService, toFileUrl } from '../../../core/index.ts';
import { PreviewService } from '../../../thumbnails/index.ts';
import { TakesFocusDirective } from '../takes-focus.directive.ts';
import { type ViewerNews, ViewerNewsComponent } from '../viewer-news.component.ts';
import { BlendExport } from './blend-export.ts';
import { followGestures } from './camera-gestures.ts';
import { filesNear } from './files-near.ts';
import type { MaterialInput } from './material-inputs.ts';
import type {
  DisplayMode,
  ExternalAsset,
  FromViewer,
  SceneLook,
  SceneSource,
  ToViewer,
  ViewSize,
} from './viewer/viewer-messages.ts';

const noBlender =
  'Blender files can only be shown if Blender is installed. If it is, set its location in the preferences.';

/** Vectors have no size of their own that would matter on a surface. */
const TEXTURE_EDGE = 1024;

/** Shows one 3D scene. It is read and drawn in a worker. */
@Component({
  selector: 'three-viewer',
  imports: [TakesFocusDirective, ViewerNewsComponent],
  template: `
    <canvas
      #canvas
      takesFocus
      tabindex="0"
      role="img"
      aria-label="3D scene. Arrow keys turn it, plus and minus zoom."
    ></canvas>
    @if (news(); as said) {
      <viewer-news [news]="said" />
    }
  `,
  styleUrl: './three-viewer.component.css',
})
export class ThreeViewerComponent {
  readonly viewFile = input.required<string>();
  /** Where the content lies, when that is elsewhere. */
  readonly objectPath = input('');
  /** Another number asks to read the file again; the scene is then seen from where it was. */
  readonly changed = input(0);
  readonly viewportHdr = input('');
  readonly displayMode = input.required<DisplayMode>();
  readonly viewportGrid = input(false);
  readonly viewportAutorotate = input(false);
  /** An image to use wherever the scene names a lost one. */
  readonly replaceMissingTexture = input<{ name: string; path: string } | null>(null);
  /** The inputs of procedural materials. None of the formats that are read so far brings any. */
  readonly setUiControls = output<ReadonlyMap<string, MaterialInput>>();
  readonly vertexCount = output<number>();
  readonly externalAssets = output<ExternalAsset[]>();

  protected readonly news = signal<ViewerNews | null>({ text: 'Loading scene…' });
  private readonly systemService = inject(SystemService);
  private readonly previewService = inject(PreviewService);
  private readonly canvas = viewChild.required<ElementRef<HTMLCanvasElement>>('canvas');
  private readonly worker = signal<Worker | undefined>(undefined);
  private readonly closed = new AbortController();
  private blend: BlendExport | undefined;
  /** Of a Blender scene, what that uses: the one that was made of it has all its textures inside. */
  private assets: ExternalAsset[] = [];
  private readonly contentPath = computed(() => this.objectPath() || this.viewFile());
  private readonly look = computed<SceneLook>(() => ({
    viewportHdr: this.viewportHdr(),
    displayMode: this.displayMode(),
    viewportGrid: this.viewportGrid(),
    viewportAutorotate: this.viewportAutorotate(),
  }));

  constructor() {
    effect(() => this.tell({ look: this.look() }));
    effect(() => {
      const replacement = this.replaceMissingTexture();
      if (replacement) untracked(() => this.orFail(this.replace(replacement)));
    });
    effect(() => {
      if (this.changed()) untracked(() => this.orFail(this.reopen()));
    });
    const observer = new ResizeObserver(() => this.tell({ size: this.size() }));
    afterNextRender(() => {
      const canvas = this.canvas().nativeElement;
      observer.observe(canvas);
      followGestures(canvas, (move) => this.tell({ move }));
      this.orFail(this.open());
    });
    inject(DestroyRef).onDestroy(() => {
      observer.disconnect();
      this.closed.abort();
      this.worker()?.terminate();
      this.blend?.remove();
    });
  }

  private tell(message: ToViewer): void {
    this.worker()?.postMessage(message);
  }

  private fail(reason: string): void {
    this.news.set({ text: "This scene can't be shown.", reason });
  }

  private orFail(work: Promise<void>): void {
    work.catch((error: unknown) => this.fail(errorToMessage(error)));
  }

  private async open(): Promise<void> {
    const path = this.viewFile();
    const extension = extensionOf(path);
    const content = this.contentPath();
    const near = await filesNear(path);
    const statuses = await lstatMany(near);
    const endless = near.filter((_, at) => statuses[at] && !statuses[at].isFile && !statuses[at].isSymbolicLink);
    if (extension === 'blend') {
      const blender = await this.systemService.getBlenderPath();
      if (!blender) return this.fail(noBlender);
      this.blend = new BlendExport(blender, content, near);
      await this.runBlender(this.blend);
    }
    if (this.closed.signal.aborted) return;
    this.start({
      content: toFileUrl(this.blend?.path ?? content),
      extension,
      folder: `${toFileUrl(parentPath(path))}/`,
      neighbours: near.map(toFileUrl),
      endless: endless.map(toFileUrl),
      drawn: Object.fromEntries(
        near
          .filter((neighbour) => extensionOf(neighbour) === 'svg')
          .map((drawing) => [
            toFileUrl(drawing),
            this.previewService.getLargePictureHttpUrl(drawing, drawing, TEXTURE_EDGE),
          ]),
      ),
      replacements: {},
      resources: new URL('vendor/', document.baseURI).href,
    });
  }

  private async runBlender(blend: BlendExport): Promise<void> {
    this.news.set({ text: 'Blender is preparing the scene…' });
    this.assets = await blend.run(this.closed.signal);
  }

  private async replace({ name, path }: { name: string; path: string }): Promise<void> {
    const originalRef = this.assets.find((asset) => asset.name === name)?.originalRef ?? name;
    if (!this.blend) return this.tell({ replace: { originalRef, with: toFileUrl(path) } });
    this.blend.replace(originalRef, path);
    await this.reopen();
  }

  private async reopen(): Promise<void> {
    // What Blender couldn't read before it may read now.
    if (!this.worker()) return this.news()?.reason ? this.open() : undefined;
    if (this.blend) await this.runBlender(this.blend);
    this.tell({ reopen: toFileUrl(this.blend?.path ?? this.contentPath()) });
  }

  private start(source: SceneSource): void {
    const worker = new Worker(new URL('./viewer/scene.worker', import.meta.url), { type: 'module' });
    worker.onmessage = ({ data }: MessageEvent<FromViewer>) => this.hear(data);
    worker.onerror = ({ message }) => this.fail(message || 'The 3D viewer could not be loaded.');
    const canvas = this.canvas().nativeElement.transferControlToOffscreen();
    const message: ToViewer = { open: source, canvas, look: this.look(), size: this.size() };
    worker.postMessage(message, [canvas]);
    this.worker.set(worker);
  }

  private hear(message: FromViewer): void {
    if ('failed' in message) return this.fail(message.failed);
    if ('assets' in message) {
      if (!this.blend) this.assets = message.assets;
      return this.externalAssets.emit(this.assets);
    }
    this.news.set(null);
    this.blend?.remove();
    this.setUiControls.emit(new Map());
    if (message.vertexCount !== null) this.vertexCount.emit(message.vertexCount);
  }

  private size(): ViewSize {
    const { clientWidth: width, clientHeight: height } = this.canvas().nativeElement;
    return { width, height, pixelRatio: Math.min(devicePixelRatio, 2) };
  }
}
