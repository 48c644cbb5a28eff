/** Anything that drifts over the field. Pixels and seconds; y grows downwards. */
export interface Drifter {
  x: number;
  y: number;
  dx: number;
  dy: number;
  /** The radius. */
  size: number;
}

const startSize = 50;
const smallestSplit = 20;
const shipSize = 20;
const damping = 0.99;

const speed = (most: number) => most * (Math.random() - 0.5);
const touch = (a: Drifter, b: Drifter) => Math.hypot(a.x - b.x, a.y - b.y) < a.size + b.size;

/** The size of the field in a window; a wide window also shows the side navigation. */
export function fieldSize(innerWidth: number, innerHeight: number): { width: number; height: number } {
  return { width: innerWidth > 1000 ? innerWidth - 300 : innerWidth, height: innerHeight - 80 };
}

/** A ship among drifting rocks. It knows nothing of keys, frames or pictures. */
export class RocksGame {
  readonly width: number;
  readonly height: number;
  /** `angle` 0 points to the right and grows clockwise; a size of 0 means that the ship is lost. */
  readonly ship: Drifter & { angle: number };
  rocks: Drifter[] = [];
  bullets: Drifter[] = [];

  constructor(width: number, height: number) {
    this.width = width;
    this.height = height;
    this.ship = { x: width / 2, y: height / 2, dx: 0, dy: 0, angle: 0, size: shipSize };
  }

  get isOver(): boolean {
    return !this.rocks.length || !this.ship.size;
  }

  spawnRocks(count: number): void {
    for (let i = 0; i < count; i++) {
      const [x, y] = [Math.random() * this.width, Math.random() * this.height];
      this.rocks.push({ x, y, dx: speed(100), dy: speed(100), size: startSize });
    }
  }

  turn(angle: number): void {
    this.ship.angle += angle;
  }

  thrust(): void {
    this.ship.dx += 100 * Math.cos(this.ship.angle);
    this.ship.dy += 100 * Math.sin(this.ship.angle);
  }

  fireBullet(): void {
    const { x, y, angle, size } = this.ship;
    if (size) this.bullets.push({ x, y, dx: 300 * Math.cos(angle), dy: 300 * Math.sin(angle), size: 2 });
  }

  /** Moves everything on by a number of seconds. */
  move(step: number): void {
    for (const each of [this.ship, ...this.rocks, ...this.bullets]) {
      each.x += each.dx * step;
      each.y += each.dy * step;
    }
    this.ship.dx *= damping;
    this.ship.dy *= damping;
    this.bullets = this.bullets.filter(({ x, y }) => x >= 0 && x <= this.width && y >= 0 && y <= this.height);
  }

  /** Lets what has left the field come back on the other side, then settles who hit whom. */
  settle(): void {
    for (const each of [this.ship, ...this.rocks]) this.wrapEdges(each);
    this.handleCollisions();
    this.handleShipCollision();
  }

  wrapEdges(object: Drifter): void {
    const around = (at: number, length: number) =>
      at < -object.size
        ? at + length + 2 * object.size
        : at > length + object.size
          ? at - length - 2 * object.size
          : at;
    object.x = around(object.x, this.width);
    object.y = around(object.y, this.height);
  }

  /** Each bullet is spent on the first rock that it touches. */
  handleCollisions(): void {
    this.bullets = this.bullets.filter((bullet) => {
      const hit = this.rocks.find((rock) => touch(rock, bullet));
      if (!hit) return true;
      this.rocks = this.rocks.filter((rock) => rock !== hit);
      this.splitRock(hit);
      return false;
    });
  }

  splitRock({ x, y, size }: Drifter): void {
    if (size <= smallestSplit) return;
    for (let piece = 0; piece < 2; piece++) this.rocks.push({ x, y, dx: speed(150), dy: speed(150), size: size / 2 });
  }

  handleShipCollision(): void {
    if (this.ship.size && this.rocks.some((rock) => touch(rock, this.ship))) this.ship.size = 0;
  }
}
