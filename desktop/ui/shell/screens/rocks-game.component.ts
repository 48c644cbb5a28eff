import { afterNextRender, Component, DestroyRef, ElementRef, inject, viewChild } from '@angular/core';
import { NgIcon, provideIcons } from '@ng-icons/core';
import { tablerNavigation } from '@ng-icons/tabler-icons';
import { nameScreen } from './name-screen.ts';
import { fieldSize, RocksGame, type Drifter } from './rocks-rules.ts';

const turn = 0.2;

/** Draws the game and steers it. */
@Component({
  selector: 'rocks-game',
  imports: [NgIcon],
  viewProviders: [provideIcons({ tablerNavigation })],
  host: { '(window:keydown)': 'steer($event.key)' },
  template: `
    <h1 class="unseen">Play Rocks</h1>
    <canvas
      id="gameCanvas"
      role="img"
      aria-label="A ship among drifting rocks. The left and right arrows turn it, the up arrow drives it, the space bar fires."
      #gameCanvas
      [width]="field.width"
      [height]="field.height"
    ></canvas>
    <div class="ship" #ship><ng-icon name="tablerNavigation" size="40px" /></div>
  `,
  styles: `
    :host {
      position: relative;
      display: block;
      height: 100%;
      overflow: hidden;
      background: black;
      color: white;
    }
    canvas {
      display: block;
    }
    .ship {
      position: absolute;
      top: 0;
      left: 0;
      width: 40px;
      height: 40px;
    }
    /* The picture's ship points up, a heading of 0 to the right. */
    .ship > ng-icon {
      rotate: 90deg;
    }
  `,
})
export class RocksGameComponent {
  protected readonly field = fieldSize(window.innerWidth, window.innerHeight);
  private readonly game = new RocksGame(this.field.width, this.field.height);
  private readonly gameCanvas = viewChild.required<ElementRef<HTMLCanvasElement>>('gameCanvas');
  private readonly ship = viewChild.required<ElementRef<HTMLElement>>('ship');
  private context!: CanvasRenderingContext2D;
  private lastTime: number | undefined;
  private frame = 0;

  constructor() {
    nameScreen('Play Rocks');
    inject(DestroyRef).onDestroy(() => cancelAnimationFrame(this.frame));
    afterNextRender(() => this.start());
  }

  private start(): void {
    const context = this.gameCanvas().nativeElement.getContext('2d');
    if (!context) throw new Error('Canvas 2d not supported.');
    this.context = context;
    this.game.spawnRocks(5);
    this.gameLoop(performance.now());
  }

  protected steer(key: string): void {
    if (key === 'ArrowLeft') this.game.turn(-turn);
    else if (key === 'ArrowRight') this.game.turn(turn);
    else if (key === 'ArrowUp') this.game.thrust();
    else if (key === ' ') this.game.fireBullet();
  }

  private gameLoop(time: number): void {
    // The first frame is drawn at once, and the display's clock may then still be a little behind.
    const step = Math.max(0, time - (this.lastTime ?? time)) / 1000;
    this.lastTime = time;
    this.game.move(step);
    this.draw();
    this.game.settle();
    if (!this.game.ship.size) this.ship().nativeElement.remove();
    if (this.game.isOver) this.gameOver();
    this.frame = requestAnimationFrame((next) => this.gameLoop(next));
  }

  private draw(): void {
    const { ship, rocks, bullets } = this.game;
    this.ship().nativeElement.style.transform = `translate(${ship.x - 20}px, ${ship.y - 20}px) rotate(${ship.angle}rad)`;
    this.context.clearRect(0, 0, this.field.width, this.field.height);
    this.context.strokeStyle = this.context.fillStyle = 'white';
    for (const rock of rocks) this.outline(rock).stroke();
    for (const bullet of bullets) this.outline(bullet).fill();
  }

  private outline({ x, y, size }: Drifter): CanvasRenderingContext2D {
    this.context.beginPath();
    this.context.arc(x, y, size, 0, 2 * Math.PI);
    return this.context;
  }

  private gameOver(): void {
    const { width, height } = this.field;
    this.context.textAlign = 'center';
    this.context.font = '48px "Courier New"';
    this.context.fillText('GAME OVER', width / 2, height / 2);
    this.context.font = '24px "Courier New"';
    this.context.fillText('...now get back to work!', width / 2, (height + 60) / 2);
  }
}
