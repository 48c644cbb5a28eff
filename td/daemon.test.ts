import assert from 'node:assert/strict';
import { execFileSync, spawn, type ChildProcess } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { get } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { after, before, test } from 'node:test';
import sharp from 'sharp';
import { untilGone } from '../desktop/app/shell/testing/processes.ts';
import { until } from '../test/until.ts';

const folder = mkdtempSync(join(tmpdir(), 'td-'));
const program = join(import.meta.dirname, `../desktop/extra.linux/${process.arch}/td`);
let daemon: ChildProcess;
let info: { port: string; dir: string; file: string; up: string; key: string };

async function start(command: string, args: string[], file: string): Promise<ChildProcess> {
  const child = spawn(command, args, { env: { ...process.env, XDG_CACHE_HOME: join(folder, 'cache') } });
  child.stdin.end(file);
  await until(() => existsSync(file), true);
  return child;
}

before(async () => {
  daemon = await start(program, ['--port', '0'], join(folder, 'info.json'));
  info = JSON.parse(readFileSync(join(folder, 'info.json'), 'utf8'));
});
after(() => {
  daemon.kill();
  rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
});

interface Answer {
  status: number | undefined;
  type: string | undefined;
  keep: string | undefined;
  origin: string | undefined;
  bytes: Buffer;
}

function ask(query: string, headers: Record<string, string> = {}): Promise<Answer> {
  return new Promise((resolve, reject) => {
    get(`http://${info.port}/get_thumbnail?${query}&key=${info.key}`, { headers }, async (response) => {
      const { 'content-type': type, 'cache-control': keep, 'access-control-allow-origin': origin } = response.headers;
      resolve({ status: response.statusCode, type, keep, origin, bytes: Buffer.concat(await response.toArray()) });
    }).on('error', reject);
  });
}

test('the daemon tells where its pictures of folders and files lie, in plain paths', () => {
  for (const address of [info.dir, info.file, info.up])
    assert.equal(readFileSync(address.replace('file://', '')).toString('latin1', 1, 4), 'PNG');
});

test('requests are answered as windows expect', async () => {
  const odd = join(folder, 'a & b #1 100% +é.png');
  await sharp({ create: { width: 900, height: 300, channels: 3, background: 'red' } }).toFile(odd);
  writeFileSync(join(folder, 'broken.png'), 'no picture');
  mkdirSync(join(folder, 'work'));
  const url = (name: string): string => `url=${encodeURIComponent(join(folder, name))}`;
  const photo = encodeURIComponent(odd);

  const shown = await ask(`url=${photo}&isDir=0&t=17`);
  const { width, height } = await sharp(shown.bytes).metadata();
  assert.deepEqual([width, height, shown.type, shown.origin], [512, 171, 'image/jpeg', '*']);
  assert.match(shown.keep!, /max-age=\d{7,}/);
  assert.equal((await ask(`url=${photo}&isDir=0&t=0`)).keep, 'no-store');
  assert.equal((await sharp((await ask(`url=${photo}&maxSize=16`)).bytes).metadata()).width, 16);
  assert.deepEqual((await ask(`${url('work')}&isDir=1&t=1`)).bytes, readFileSync(info.dir.replace('file://', '')));

  writeFileSync(join(folder, 'kept'), 'words');
  const sheets = [url('kept'), `${url('kept')}&as=${encodeURIComponent(join(folder, 'notes.md'))}`].map((query) =>
    ask(query),
  );
  const [plain, named] = await Promise.all(sheets);
  assert.notDeepEqual(named!.bytes, plain!.bytes, 'the sheet names the type that the own path tells');

  // The daemon itself reads these: waiting for them, it would answer nobody.
  for (let app = 0; app < 5; app++) {
    mkdirSync(join(folder, `${app}.app/Contents`), { recursive: true });
    execFileSync('mkfifo', [join(folder, `${app}.app/Contents/Info.plist`)]);
  }
  const applications = await Promise.all([0, 1, 2, 3, 4].map((app) => ask(url(`${app}.app`))));
  assert.deepEqual(new Set(applications.map(({ status }) => status)), new Set([200]));

  const cases: [query: string, status: number, headers?: Record<string, string>][] = [
    [`${url('broken.png')}&isDir=0&t=1`, 200],
    // Somebody wants to look closely, and is told that there is nothing to see.
    [`${url('broken.png')}&maxSize=2048`, 404],
    [`${url('missing.png')}&isDir=0&t=1`, 404],
    ['isDir=0&t=1', 400],
    ['url=relative.png', 400],
    [`url=${photo}&as=boat.png`, 400],
    [`url=${photo}&maxSize=none`, 400],
    [`url=${photo}`, 403, { host: 'pictures.example' }],
    [`url=${photo}`, 200, { host: 'localhost:80' }],
  ];
  for (const [query, status, headers] of cases) assert.equal((await ask(query, headers)).status, status, query);
});

const address = (): string =>
  `http://${info.port}/get_thumbnail?url=${encodeURIComponent(info.file.replace('file://', ''))}`;

test('who knows no key learns nothing, not even which files there are', async () => {
  for (const path of [info.file.replace('file://', ''), '/nowhere'])
    for (const key of ['', '&key=', `&key=${info.key}x`]) {
      const { status } = await fetch(`http://${info.port}/get_thumbnail?url=${encodeURIComponent(path)}${key}`);
      assert.equal(status, 403);
    }
  assert.equal(statSync(join(folder, 'info.json')).mode & 0o077, 0, 'nobody else reads the key');
});

const canBeAnother = process.platform === 'linux' && process.getuid!() === 0;

test('other people of this machine see no pictures', { skip: !canBeAnother && 'needs root' }, async (t) => {
  const script = `const [user, address, localAddress] = process.argv.slice(1);
    process.setgid(+user); process.setuid(+user);
    const options = { localAddress, headers: { host: 'localhost' } };
    require('node:http').get(address, options, ({ statusCode }) => process.exit(statusCode === 200 ? 0 : 1));`;
  const ways = {
    'the usual way': [address(), ''],
    'from another address of this machine': [address(), '127.0.0.2'],
    'over IPv6': [address().replace('127.0.0.1', '[::ffff:127.0.0.1]'), ''],
  };
  for (const [way, [from, localAddress]] of Object.entries(ways))
    await t.test(way, async () => {
      const ask = async (user: number): Promise<unknown> => {
        const asker = spawn(process.execPath, ['-e', script, `${user}`, `${from}&key=${info.key}`, localAddress!]);
        return (await once(asker, 'exit'))[0];
      };
      assert.deepEqual([await ask(65534), await ask(0)], [1, 0]);
    });
});

test('the daemon ends with the program that started it', async () => {
  const file = join(folder, 'orphan.json');
  const script = `printf %s "$1" | "$0" --port 0 & echo $! > "$1.pid"; while :; do sleep 0.1; done`;
  const parent = await start('sh', ['-c', script, program, file], file);
  const pid = Number(readFileSync(`${file}.pid`, 'utf8'));
  process.kill(pid, 0);
  parent.kill('SIGKILL');
  await untilGone(pid);
});
