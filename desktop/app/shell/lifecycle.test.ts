import assert from 'node:assert/strict';
import { spawn, type ChildProcess } from 'node:child_process';
import { once } from 'node:events';
import {
  chmodSync,
  chownSync,
  existsSync,
  lstatSync,
  mkdirSync,
  mkdtempSync,
  readlinkSync,
  rmSync,
  statSync,
  symlinkSync,
} from 'node:fs';
import { createServer } from 'node:net';
import { hostname, tmpdir } from 'node:os';
import { join } from 'node:path';
import { test, type TestContext } from 'node:test';
import { tempFolder } from '../../../test/temp-folder.ts';
import { until } from '../../../test/until.ts';
import { becomeOnlyInstance, type Launch } from './single-instance.ts';
import { untilGone } from './testing/processes.ts';
import { startTestShell } from './testing/shell.ts';

test('a killed browser is reported, and so is one that can not start', async () => {
  await using killed = startTestShell();
  const window = killed.shell.open();
  await once(window, 'loaded');
  killed.shell.once('all-closed', () => assert.fail('nobody has closed the window'));
  const lost = once(killed.shell, 'lost');
  process.kill(killed.shell.browserPid!, 'SIGKILL');
  assert.equal((await lost)[0], -1);
  assert.equal(window.closed, true);
  const lock = join(killed.folder, 'profile/SingletonLock');
  assert.equal(lstatSync(lock, { throwIfNoEntry: false }), undefined, 'the profile is still locked');
  await assert.rejects(window.command('Page.reload'), /has closed/);

  await using broken = startTestShell({ program: '/nowhere/browser' });
  broken.shell.open();
  assert.equal((await once(broken.shell, 'lost'))[0], -1);
});

test('a profile that another machine has locked opens where machines share no disk', async () => {
  await using host = startTestShell();
  const { shell, folder } = host;
  mkdirSync(join(folder, 'profile'), { recursive: true });
  symlinkSync(`${hostname()}-before-4711`, join(folder, 'profile/SingletonLock'));
  await once(shell.open(), 'loaded');
});

test('the last window to close is reported, and another can follow', async () => {
  await using host = startTestShell();
  const { shell } = host;
  const window = shell.open();
  await once(window, 'loaded');
  await Promise.all([once(shell, 'all-closed'), window.close()]);
  await once(shell.open(), 'loaded');
});

test('windows open also beside one whose page has crashed', async () => {
  await using host = startTestShell();
  const { shell } = host;
  const [first, second] = [shell.open(), shell.open()];
  await Promise.all([once(first, 'loaded'), once(second, 'loaded')]);
  first.command('Page.crash').catch(() => {});
  await once(first, 'crashed');
  await once(shell.open(), 'loaded');
});

test('a killed host takes its browser along', async (t) => {
  const script = `import { startTestShell } from ${JSON.stringify(join(import.meta.dirname, 'testing/shell.ts'))};
    const { shell } = startTestShell();
    shell.open().on('loaded', () => console.log(shell.browserPid));`;
  const folder = tempFolder(t);
  using child = spawn(process.execPath, ['--input-type=module', '-e', script], {
    stdio: ['ignore', 'pipe', 'inherit'],
    env: { ...process.env, TMPDIR: folder },
  });
  const browser = Number((await once(child.stdout, 'data'))[0]);
  child.kill('SIGKILL');
  await untilGone(browser);
});

test('temporary files go with their window, and those of a killed program with its next start', async (t) => {
  const makes = `const print = "console.log(fs.mkdtempSync(path.join(os.tmpdir(), 'print-')))";
    const settings = { runsAgain: true, outlivesPage: true };
    const { stdout } = await __pageHost.run(${JSON.stringify(process.execPath)}, ['-e', print], 1e6, settings);
    return [new TextDecoder().decode(stdout).trim(), await __pageHost.call('makeTempDir', 'scene-')]`;
  const script = `import { startTestShell } from ${JSON.stringify(join(import.meta.dirname, 'testing/shell.ts'))};
    const { shell, folder, run } = startTestShell();
    const window = shell.open();
    window.on('loaded', async () => console.log(JSON.stringify([folder, ...(await run(window, ${JSON.stringify(makes)}))])));`;
  using killed = spawn(process.execPath, ['--input-type=module', '-e', script], {
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  const [folder, ...left] = JSON.parse(String((await once(killed.stdout, 'data'))[0])) as string[];
  t.after(() => [folder!, ...left].forEach((path) => rmSync(path, { recursive: true, force: true, maxRetries: 10 })));
  killed.kill('SIGKILL');
  await once(killed, 'exit');

  await using other = startTestShell();
  const windows = [other.shell.open(), other.shell.open()] as const;
  await Promise.all(windows.map((window) => once(window, 'loaded')));
  const [first, second] = (await Promise.all(windows.map((window) => other.run(window, makes)))) as [
    string[],
    string[],
  ];
  await windows[0].close();
  await until(() => first.filter((path) => existsSync(path)), []);
  assert.deepEqual([...second, ...left].map(existsSync), [true, true, true, true]);

  await using next = startTestShell({ profile: join(folder!, 'profile') });
  await once(next.shell.open(), 'loaded');
  await until(() => left.filter((path) => existsSync(path)), []);
  assert.deepEqual(second.map(existsSync), [true, true]);
  await Promise.all([next.stop(), other.stop()]);
  assert.deepEqual(second.map(existsSync), [false, false]);
});

/** A folder whose path is so long that the socket lies in another one. */
function deepFolder(t: TestContext): string {
  const folder = mkdtempSync(join(tmpdir(), 'x'.repeat(100)));
  t.after(() => {
    const link = join(folder, 'running-in');
    if (existsSync(link)) rmSync(readlinkSync(link), { recursive: true });
    rmSync(folder, { recursive: true });
  });
  return folder;
}

test('a later launch is handed to the running program; a dead one gives way, and so does one that is about to end', async (t) => {
  const folder = deepFolder(t);
  const module = JSON.stringify(join(import.meta.dirname, 'single-instance.ts'));
  const ending = '(launch) => new Promise(() => setTimeout(() => process.exit(), 200))';
  const script = `import { becomeOnlyInstance } from ${module};
    await becomeOnlyInstance(${JSON.stringify(folder)}, {}, ${ending}); console.log('ready'); setInterval(() => {}, 1e6)`;
  const start = async (): Promise<ChildProcess> => {
    const child = spawn(process.execPath, ['--input-type=module', '-e', script], {
      stdio: ['ignore', 'pipe', 'inherit'],
    });
    await once(child.stdout, 'data');
    return child;
  };
  using dead = await start();
  dead.kill('SIGKILL');
  await once(dead, 'exit');
  using _running = await start();

  const taken: Launch[] = [];
  const launch = (name: string): Launch => ({ argv: [name], cwd: '/ä' });
  const launchHere = (name: string): Promise<boolean> =>
    becomeOnlyInstance(folder, launch(name), (other) => taken.push(other));
  // Both wait for the same end.
  const areOnly = await Promise.all([launchHere('first'), launchHere('second')]);
  assert.equal(areOnly.filter((isOnly) => isOnly).length, 1);
  assert.deepEqual(taken, [launch(areOnly[0] ? 'second' : 'first')]);
});

test('a launch is not handed to another user who waits for it', async (t) => {
  const [folder, trap] = [deepFolder(t), tempFolder(t)];
  const heard: unknown[] = [];
  const stranger = createServer((connection) => heard.push(connection.end())).listen(join(trap, 'running'));
  t.after(() => stranger.close());
  await once(stranger, 'listening');
  // Only root can give a folder away; for anybody else one that all may enter is as bad.
  if (process.getuid!() === 0) chownSync(trap, 65534, 65534);
  else chmodSync(trap, 0o777);
  symlinkSync(trap, join(folder, 'running-in'));
  assert.equal(await becomeOnlyInstance(folder, { argv: ['--open-workspace=/secret'], cwd: '/' }, () => {}), true);
  const own = readlinkSync(join(folder, 'running-in'));
  assert.deepEqual([heard, statSync(own).mode & 0o777], [[], 0o700]);
});
