import { CdkConnectedOverlay, CdkOverlayOrigin, type ConnectedPosition } from '@angular/cdk/overlay';
import { Component, computed, inject, signal } from '@angular/core';
import { MAT_DIALOG_DATA, MatDialogRef } from '@angular/material/dialog';
import { NgIcon, provideIcons } from '@ng-icons/core';
import { tablerAlertTriangle, tablerChevronDown, tablerGitMerge } from '@ng-icons/tabler-icons';
import { AppButtonComponent, consume, counted, DialogFrameComponent, IconButtonComponent } from '../../core/index.ts';
import { FilePathComponent, placeAfterKey } from '../../widgets/index.ts';
import type { StreamSwitchModalData } from './open-stream-modals.ts';
import { StreamTypeComponent } from './stream-type.component.ts';

const GAP = 4;
const below: ConnectedPosition = {
  originX: 'start',
  originY: 'bottom',
  overlayX: 'start',
  overlayY: 'top',
  offsetY: GAP,
};
const above: ConnectedPosition = {
  originX: 'start',
  originY: 'top',
  overlayX: 'start',
  overlayY: 'bottom',
  offsetY: -GAP,
};

/** Which stream the workspace shall show. One field filters and chooses at once. */
@Component({
  selector: 'stream-switch-modal',
  imports: [
    AppButtonComponent,
    CdkConnectedOverlay,
    CdkOverlayOrigin,
    DialogFrameComponent,
    FilePathComponent,
    IconButtonComponent,
    NgIcon,
    StreamTypeComponent,
  ],
  viewProviders: [provideIcons({ tablerAlertTriangle, tablerChevronDown, tablerGitMerge })],
  templateUrl: './stream-switch-modal.component.html',
  styleUrl: './stream-switch-modal.component.css',
})
export class StreamSwitchModalComponent {
  protected readonly data = inject<StreamSwitchModalData>(MAT_DIALOG_DATA);
  protected readonly dialogRef = inject<MatDialogRef<unknown, { stream: string }>>(MatDialogRef);
  protected readonly positions = [below, above];

  private readonly streams = [...this.data.streams].sort((a, b) => (a.stream < b.stream ? -1 : 1));
  protected readonly openFilesWarning = this.data.openFileCount
    ? `${counted(this.data.openFileCount, 'open file')} — shelve or revert them before switching streams.`
    : '';

  protected readonly filterText = signal('');
  protected readonly isOpen = signal(false);
  protected readonly selectedStream = signal('');
  /** Where the keyboard stands in the list; -1 for nowhere. */
  protected readonly active = signal(-1);
  protected readonly shown = computed(() => {
    const text = this.filterText().trim().toLowerCase();
    return this.streams.filter(({ stream }) => stream.toLowerCase().includes(text));
  });
  protected readonly canSwitch = computed(() => this.selectedStream() !== '' && !this.data.openFileCount);
  protected readonly rowId = (row: number): string => `id-orvik-streamswitch-clickable-stream-${row}`;

  protected filter(text: string): void {
    this.filterText.set(text);
    this.active.set(-1);
    this.isOpen.set(true);
    if (!this.shown().some(({ stream }) => stream === this.selectedStream())) this.selectedStream.set('');
  }

  protected select(stream: string): void {
    if (stream === this.data.currentStream) return;
    this.selectedStream.set(stream);
    this.filterText.set(stream);
    this.isOpen.set(false);
  }

  protected onKey(event: KeyboardEvent): void {
    if (event.key === 'Tab') return this.isOpen.set(false);
    const row = this.isOpen() ? this.shown()[this.active()] : undefined;
    if (event.key === 'Escape' && this.isOpen()) this.isOpen.set(false);
    else if (event.key === 'Enter' && row) this.select(row.stream);
    else if (event.key === 'Enter') this.confirm();
    else if (['ArrowDown', 'ArrowUp'].includes(event.key)) this.move(event.key);
    else return;
    consume(event);
  }

  protected confirm(): void {
    if (this.canSwitch()) this.dialogRef.close({ stream: this.selectedStream() });
  }

  private move(key: string): void {
    if (!this.isOpen()) return this.isOpen.set(true);
    const place = placeAfterKey(key, this.active(), this.shown().length);
    if (place === undefined) return;
    this.active.set(place);
    document.getElementById(this.rowId(place))?.scrollIntoView({ block: 'nearest' });
  }
}
