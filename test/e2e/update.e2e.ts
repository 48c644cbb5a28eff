import assert from 'node:assert/strict';
import { execFileSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { once } from 'node:events';
import { cpSync, mkdtempSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test } from 'node:test';
import { untilGone } from '../../desktop/app/shell/testing/processes.ts';
import { attach, startProgram } from './program.ts';

const root = join(import.meta.dirname, '../..');

/** Lays this program out as an installed one, and gives the folder that it lies in. */
function install(folder: string, version: string): string {
  const program = join(folder, 'resources/app');
  for (const part of ['package.json', 'desktop/app', 'desktop/dist'])
    cpSync(join(root, part), join(program, part), { recursive: true });
  symlinkSync(join(root, 'node_modules'), join(program, 'node_modules'));
  const manifest = join(program, 'desktop/app/shared/manifest.ts');
  writeFileSync(manifest, readFileSync(manifest, 'utf8').replace(/version: '.*'/, `version: '${version}'`));
  const start = `exec '${process.execPath}' '${program}/desktop/app/main/main.ts' "$@"`;
  writeFileSync(join(program, 'desktop/start'), `#!/bin/sh\n${start}\n`, { mode: 0o755 });
  return program;
}

test(
  'an installed program makes way for a newer one, which starts',
  { skip: process.platform !== 'linux' },
  async (t) => {
    const folder = mkdtempSync(join(tmpdir(), 'orvik-update-'));
    t.after(() => rmSync(folder, { recursive: true, force: true, maxRetries: 20, retryDelay: 100 }));
    const program = install(join(folder, 'orvik'), '2026.7.0');
    install(join(folder, 'next'), '2026.8.0');
    const name = `orvik-${process.arch}.tar.gz`;
    execFileSync('tar', ['-czf', name, 'next'], { cwd: folder });
    const archive = readFileSync(join(folder, name));
    const sha512 = createHash('sha512').update(archive).digest('base64');
    const description = JSON.stringify({ version: '2026.8.0', files: [{ url: name, sha512, size: archive.length }] });
    const feed = createServer(({ url }, response) => response.end(url === '/linux.yml' ? description : archive));
    await once(feed.listen(0, '127.0.0.1'), 'listening');
    t.after(() => feed.close().closeAllConnections());
    const address = `http://127.0.0.1:${(feed.address() as AddressInfo).port}`;
    writeFileSync(join(program, '../app-update.yml'), `url: ${address}`);

    const old = await startProgram({ command: join(program, 'desktop/start') });
    t.after(() => old.stop());
    await old.page.getByText('A new update (v2026.8.0) is available. Download now?').waitFor();
    await old.page.getByRole('button', { name: 'Download', exact: true }).click();
    const restart = old.page.getByRole('button', { name: 'Restart', exact: true });
    await restart.waitFor();
    rmSync(join(old.appData, 'browser/DevToolsActivePort'));
    await restart.click();
    assert.equal(await old.ended, 0);

    const { page } = await attach(old.appData);
    assert.equal(await page.evaluate('__pageHost.boot.appVersion'), '2026.8.0');
    const pid = Number(execFileSync('pgrep', ['-f', join(program, 'desktop/app/main/main.ts')], { encoding: 'utf8' }));
    await page.close();
    await untilGone(pid);
  },
);
