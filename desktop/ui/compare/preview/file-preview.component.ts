import {
  afterNextRender,
  Component,
  computed,
  DestroyRef,
  effect,
  type ElementRef,
  inject,
  signal,
  viewChild,
} from '@angular/core';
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
import { fileAddress, type ShownFile } from './content-addresses.ts';
import type { FactRow } from './file-facts.ts';
import { followFile } from './follow-file.ts';
import { FontViewComponent } from './font/font-view.component.ts';
import { BackgroundChoiceComponent } from './image/background-choice.component.ts';
import { ImageDisplay } from './image/image-display.ts';
import { type ImageInfo, loadImageInfo } from './image/image-info.ts';
import { ImageInspectorComponent } from './image/image-inspector.component.ts';
import { PictureViewComponent, type ShownPicture } from './image/picture-view.component.ts';
import { PdfViewComponent } from './pdf/pdf-view.component.ts';
import { PreviewFactsComponent } from './preview-facts.component.ts';
import { ReleasesFilmDirective } from './releases-film.directive.ts';
import { SceneControlsComponent } from './scene/scene-controls.component.ts';
import { SceneDisplay } from './scene/scene-display.ts';
import { ThreeViewerComponent } from './scene/three-viewer.component.ts';
import { TakesFocusDirective } from './takes-focus.directive.ts';
import { languageName, loadTextInfo, textFactRows, type TextInfo } from './text/text-facts.ts';
import { TextViewComponent } from './text/text-view.component.ts';

/** What the viewing area shows. */
interface View extends ShownFile {
  /** Each loading has a number, and with it a view, of its own. */
  number: number;
  viewerMode: ViewerMode;
}

/** Viewers that show a new state of their file in the same place; the others begin again. */
const lastingViews: readonly ViewerMode[] = [
  ViewerMode.IMG_VIEWER,
  ViewerMode.PDF_VIEWER,
  ViewerMode.TEXT_VIEWER,
  ViewerMode.THREE_VIEWER,
];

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
    PictureViewComponent,
    PreviewFactsComponent,
    ReleasesFilmDirective,
    SceneControlsComponent,
    TakesFocusDirective,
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
  private readonly telemetryService = inject(TelemetryService);
  protected readonly VIEWER_MODE = ViewerMode;

  private readonly selection = signal(this.filePreviewStateService.getSelectedFile());
  private readonly area = viewChild.required<ElementRef<HTMLElement>>('area');
  protected readonly fileAddress = fileAddress;
  protected readonly shown = signal<View | null>(null);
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
  protected readonly picture = signal<ShownPicture | null>(null);
  /** What the file doesn't say of its size, the drawn picture does. */
  protected readonly imageInfo = computed(() => {
    const [info, size] = [this.readImageInfo(), this.picture()?.size];
    return info && { ...info, width: info.width || size?.width, height: info.height || size?.height };
  });

  constructor() {
    this.filePreviewStateService.onSelectPreviewFile$
      .pipe(takeUntilDestroyed())
      .subscribe((selection) => this.onSelectFile(selection));
    inject(DiskNavigationService)
      .onNavigateDir$.pipe(takeUntilDestroyed())
      .subscribe(() => this.closeFileviewer());
    afterNextRender(() => {
      // Keys mean the file on show from now on, and no longer the list behind it.
      this.area().nativeElement.focus({ preventScroll: true });
      void this.loadDisplayFile();
    });
    const followed = computed(() => {
      const { path, ownPath } = this.shown() ?? {};
      return path === ownPath ? path : undefined;
    });
    effect((onCleanup) => {
      const path = followed();
      if (path) onCleanup(followFile(path, (changed) => void this.onSaved(changed)));
    });
    inject(DestroyRef).onDestroy(() => this.selection.set({}));
  }

  protected closeFileviewer(): void {
    this.filePreviewStateService.closePreviewWindow();
  }

  protected onEscape(event: Event): void {
    const isInView = this.area().nativeElement.contains(document.activeElement);
    // A menu or a dialog above the preview has closed by it.
    if (event.defaultPrevented || (isTypingInField(event as KeyboardEvent) && !isInView)) return;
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
    if (selection !== this.selection()) return;

    const isText = viewerMode === ViewerMode.TEXT_VIEWER;
    this.telemetryService.previewFile(viewerMode, isText ? languageName(extension) : extension);
    if (viewerMode === ViewerMode.IMG_VIEWER) this.imageDisplay.backgroundColor.set(null);
    this.shown.update((last) => ({ number: (last?.number ?? 0) + 1, viewerMode, path, ownPath: abspath, changed: 0 }));
    await this.readFacts();
  }

  private async onSaved(changed: number): Promise<void> {
    const begins = lastingViews.includes(this.viewerMode()) ? 0 : 1;
    this.shown.update((file) => file && { ...file, number: file.number + begins, changed });
    await this.readFacts();
  }

  private async readFacts(): Promise<void> {
    const file = this.shown()!;
    const extension = this.getSelectionExtension();
    const [imageInfo, textInfo] = await Promise.all([
      file.viewerMode === ViewerMode.IMG_VIEWER ? loadImageInfo(file.ownPath, extension, file.path) : null,
      file.viewerMode === ViewerMode.TEXT_VIEWER ? loadTextInfo(file.ownPath, extension, file.path) : null,
    ]);
    if (file !== this.shown()) return;
    this.readImageInfo.set(imageInfo);
    this.textInfo.set(textInfo);
  }
}
