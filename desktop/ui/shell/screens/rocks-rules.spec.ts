import { fieldSize, RocksGame, type Drifter } from './rocks-rules.ts';

const rock = (x: number, y: number, size = 50): Drifter => ({ x, y, dx: 0, dy: 0, size });

it.each([
  [1000, 1000],
  [1001, 701],
])('a window %i wide gives a field %i wide', (window, field) => {
  expect(fieldSize(window, 784)).toEqual({ width: field, height: 704 });
});

it('lets a rock come back from the other side once its whole circle has left', () => {
  const game = new RocksGame(400, 300);
  const places = [
    { from: rock(450, 150), to: [450, 150] },
    { from: rock(451, 150), to: [-49, 150] },
    { from: rock(-51, -51), to: [449, 349] },
  ];
  for (const { from, to } of places) {
    game.wrapEdges(from);
    expect([from.x, from.y]).toEqual(to);
  }
});

it('drops a bullet whose centre leaves the field', () => {
  const game = new RocksGame(400, 300);
  game.fireBullet();
  game.move(200 / 300);
  expect(game.bullets).toHaveLength(1);
  game.move(0.001);
  expect(game.bullets).toHaveLength(0);
});

it('spends a bullet on the first of two rocks, which breaks in two', () => {
  const game = new RocksGame(400, 300);
  const [first, second] = [rock(200, 150), rock(210, 150)];
  game.rocks = [first, second];
  game.fireBullet();
  game.handleCollisions();
  expect(game.bullets).toEqual([]);
  expect(game.rocks.map(({ x, size }) => [x, size])).toEqual([
    [210, 50],
    [200, 25],
    [200, 25],
  ]);
});

it('ends after 35 hits with every rock gone', () => {
  const game = new RocksGame(400, 300);
  game.spawnRocks(5);
  let hits = 0;
  for (; !game.isOver; hits++) {
    const { x, y } = game.rocks[0]!;
    game.bullets = [{ x, y, dx: 0, dy: 0, size: 2 }];
    game.handleCollisions();
  }
  expect(hits).toBe(35);
  expect(game.ship.size).toBe(20);
});

it('ends when a rock touches the ship, which then can no longer fire', () => {
  const game = new RocksGame(400, 300);
  game.rocks = [rock(270, 150)];
  game.settle();
  expect(game.isOver).toBe(false);
  game.rocks[0]!.x = 269;
  game.settle();
  expect(game.isOver).toBe(true);
  game.fireBullet();
  expect(game.bullets).toEqual([]);
});

it('steers by the heading, and slows down a little with every frame', () => {
  const game = new RocksGame(400, 300);
  game.turn(Math.PI / 2);
  game.thrust();
  game.move(0.5);
  expect([game.ship.x, game.ship.y]).toEqual([expect.closeTo(200), expect.closeTo(200)]);
  expect(game.ship.dy).toBeCloseTo(99);
});
