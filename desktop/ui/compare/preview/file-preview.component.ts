import { afterNextRender, Component, computed, DestroyRef, inject, signal } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { MatTooltip } from '@angular/material/tooltip';
import {
  AppButtonComponent,
  basename,
  DiskNavigationService,
  extensionOf,
  FilePreviewStateService,
  type FileSelection,
  isTypingInField,
  ViewerMode,
} from '../../core/index.ts';
import { TelemetryService } from '../../telemetry/index.ts';
import { PreviewService } from '../../thumbnails/index.ts';
import { type ContentAddress, ContentAddresses } from './content-addresses.ts';
import type { FactRow } from './file-facts.ts';
import { FontViewComponent } from './font/font-view.component.ts';
import { BackgroundChoiceComponent } from './image/background-choice.component.ts';
import { ImageDisplay } from './image/image-display.ts';
import { type ImageInfo, loadImageInfo } from './image/image-info.ts';
import { ImageInspectorComponent } from './image/image-inspector.component.ts';
import { PdfViewComponent } from './pdf/pdf-view.component.ts';
import { PreviewFactsComponent } from './preview-facts.component.ts';
import { ReleasesFilmDirective } from './releases-film.directive.ts';
import { SceneControlsComponent } from './scene/scene-controls.component.ts';
import { SceneDisplay } from './scene/scene-display.ts';
import { ThreeViewerComponent } from './scene/three-viewer.component.ts';
import { languageName, loadTextInfo, textFactRows, type TextInfo } from './text/text-facts.ts';
import { TextViewComponent } from './text/text-view.component.ts';

/** What the viewing area shows. */
interface ShownFile {
  /** Each loading has a number, and with it a view, of its own. */
  number: number;
  viewerMode: ViewerMode;
  /** Where the content lies. */
  path: string;
  viewerSrc: string;
}

/** One file, shown large, and what is known of it. */
@Component({
  selector: 'filepreview',
  imports: [
    AppButtonComponent,
    BackgroundChoiceComponent,
    FontViewComponent,
    ImageInspectorComponent,
    MatTooltip,
    PdfViewComponent,
    PreviewFactsComponent,
    ReleasesFilmDirective,
    SceneControlsComponent,
    TextViewComponent,
    ThreeViewerComponent,
  ],
  host: { '(document:keydown.escape)': 'onEscape($event)' },
  templateUrl: './file-preview.component.html',
  styleUrls: ['./preview-parts.css', './checkerboard.css', './file-preview.component.css'],
})
export class FilePreviewComponent {
  private readonly filePreviewStateService = inject(FilePreviewStateService);
  private readonly previewService = inject(PreviewService);
  private readonly addresses = inject(ContentAddresses);
  private readonly telemetryService = inject(TelemetryService);
  protected readonly VIEWER_MODE = ViewerMode;

  private readonly selection = signal(this.filePreviewStateService.getSelectedFile());
  private address: ContentAddress | undefined;
  protected readonly shown = signal<ShownFile | null>(null);
  protected readonly viewerMode = computed(() => this.shown()?.viewerMode ?? ViewerMode.NONE);

  protected readonly getSelectionAbsPath = computed(() => this.selection().abspath ?? '');
  protected readonly getBasename = computed(() => basename(this.getSelectionAbsPath()));
  protected readonly getSelectionExtension = computed(() => extensionOf(this.getSelectionAbsPath()));

  protected readonly textInfo = signal<TextInfo | null>(null);
  protected readonly textRows = computed(() => textFactRows(this.textInfo()!));

  protected readonly sceneDisplay = new SceneDisplay();
  protected readonly propertyRows = computed<FactRow[]>(() => [
    ['Vertices', this.sceneDisplay.pointCloudVertexCount()?.toLocaleString()],
  ]);

  protected readonly imageDisplay = new ImageDisplay();
  private readonly readImageInfo = signal<ImageInfo | null>(null);
  /** The picture, once it has been drawn. */
  protected readonly picture = signal<HTMLImageElement | null>(null);
  /** What the file doesn't say of its size, the drawn picture does. */
  protected readonly imageInfo = computed(() => {
    const [info, picture] = [this.readImageInfo(), this.picture()];
    return (
      info && { ...info, width: info.width || picture?.naturalWidth, height: info.height || picture?.naturalHeight }
    );
  });

  constructor() {
    this.filePreviewStateService.onSelectPreviewFile$
      .pipe(takeUntilDestroyed())
      .subscribe((selection) => this.onSelectFile(selection));
    inject(DiskNavigationService)
      .onNavigateDir$.pipe(takeUntilDestroyed())
      .subscribe(() => this.closeFileviewer());
    afterNextRender(() => this.loadDisplayFile());
    inject(DestroyRef).onDestroy(() => {
      this.selection.set({});
      this.address?.release();
    });
  }

  protected closeFileviewer(): void {
    this.filePreviewStateService.closePreviewWindow();
  }

  protected onEscape(event: Event): void {
    const isInTextView = document.activeElement?.closest('text-view') != null;
    // A menu or a dialog above the preview has closed by it.
    if (event.defaultPrevented || (isTypingInField(event as KeyboardEvent) && !isInTextView)) return;
    this.closeFileviewer();
  }

  private onSelectFile(selection: FileSelection): void {
    this.selection.set(selection);
    this.sceneDisplay.forgetScene();
    this.readImageInfo.set(null);
    this.textInfo.set(null);
    this.picture.set(null);
    void this.loadDisplayFile();
  }

  private async loadDisplayFile(): Promise<void> {
    const selection = this.selection();
    const { abspath, objectpath } = selection;
    if (!abspath) return;
    this.imageDisplay.resetImageSliders();
    const [path, extension] = [objectpath || abspath, this.getSelectionExtension()];
    const viewerMode = await this.previewService.getViewerModeByFileContent(path, extension);
    const address = await this.addresses.ofContent(path, abspath);
    const isLatest = (): boolean => selection === this.selection();
    if (!isLatest()) return address.release();

    const isText = viewerMode === ViewerMode.TEXT_VIEWER;
    this.telemetryService.previewFile(viewerMode, isText ? languageName(extension) : extension);
    if (viewerMode === ViewerMode.IMG_VIEWER) this.imageDisplay.backgroundColor.set(null);
    this.address?.release();
    this.address = address;
    this.shown.update((last) => ({ number: (last?.number ?? 0) + 1, viewerMode, path, viewerSrc: address.url }));
    const [imageInfo, textInfo] = await Promise.all([
      viewerMode === ViewerMode.IMG_VIEWER ? loadImageInfo(abspath, extension) : null,
      isText ? loadTextInfo(abspath, extension) : null,
    ]);
    if (!isLatest()) return;
    this.readImageInfo.set(imageInfo);
    this.textInfo.set(textInfo);
  }

  /** Over the scene lies the texture that was chosen. */
  protected readonly previewImagePath = computed(() => {
    const path = this.sceneDisplay.shownTexture()?.absPath;
    return path ? this.addresses.ofPicture(path) : null;
  });

  /** What the browser shows of a broken picture has no size of its own. */
  protected onImageError({ target }: Event): void {
    (target as HTMLImageElement).classList.add('broken');
  }

  protected onImageLoad({ target }: Event): void {
    this.picture.set(target as HTMLImageElement);
  }
}
