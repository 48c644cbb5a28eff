import { Injectable } from '@angular/core';
import { BehaviorSubject, type Observable } from 'rxjs';

interface Side {
  key: string;
  least: number;
  usual: number;
  /** How much of the window it may take. */
  share: number;
}

const WIDTH: Side = { key: 'chat.panel.width', least: 280, usual: 384, share: 0.6 };
const HEIGHT: Side = { key: 'chat.panel.height', least: 200, usual: 448, share: 0.85 };

function stored({ key, least, usual }: Side): number {
  const length = Number.parseInt(localStorage.getItem(key) ?? '', 10);
  return length >= least ? length : usual;
}

function keep({ key, least, share }: Side, wanted: number, available: number): number {
  const length = Math.round(Math.max(least, Math.min(wanted, share * available)));
  localStorage.setItem(key, String(length));
  return length;
}

/** Whether the chat is open in this window, and how large it is in all. */
@Injectable({ providedIn: 'root' })
export class ChatPanelStateService {
  private readonly open = new BehaviorSubject(false);
  private readonly width = new BehaviorSubject(stored(WIDTH));
  private readonly height = new BehaviorSubject(stored(HEIGHT));
  readonly isOpen$: Observable<boolean> = this.open;
  readonly width$: Observable<number> = this.width;
  readonly height$: Observable<number> = this.height;

  getIsOpen(): boolean {
    return this.open.value;
  }
  getWidth(): number {
    return this.width.value;
  }
  getHeight(): number {
    return this.height.value;
  }

  toggle(): void {
    this.open.next(!this.open.value);
  }

  setWidth(width: number): void {
    this.width.next(keep(WIDTH, width, window.innerWidth));
  }
  setHeight(height: number): void {
    this.height.next(keep(HEIGHT, height, window.innerHeight));
  }
}
