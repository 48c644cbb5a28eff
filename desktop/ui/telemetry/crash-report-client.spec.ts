import { createServer, type Server } from 'node:http';
import { text } from 'node:stream/consumers';
import type { AddressInfo } from 'node:net';
import { manifest } from '../../app/shared/manifest.ts';
import { errorToMessage, InvokeCliError } from '../backend/index.ts';
import { CrashReportClient } from './crash-report-client.ts';
import { expectedBlockingDialog, filterCrashReport } from './crash-report-filter.ts';

let service: Server;
let received: Record<string, unknown>[];
let status: number;
let client: CrashReportClient;
let shareLevel: number;

beforeEach(async () => {
  [received, status, shareLevel] = [[], 200, 1];
  service = createServer(async (request, response) => {
    received.push(JSON.parse(await text(request)) as Record<string, unknown>);
    response.writeHead(status, { 'access-control-allow-origin': '*' }).end();
  });
  await new Promise<void>((resolve) => service.listen(0, '127.0.0.1', resolve));
  client = new CrashReportClient();
  client.address = `http://127.0.0.1:${(service.address() as AddressInfo).port}/reports`;
  client.addEventProcessor((event) => filterCrashReport(event, { shareLevel, backEndVersion: '2026.7' }));
  client.setUser({ id: 'd5' });
  client.setTags({ 'orvik.release': manifest.version });
});
afterEach(() => service.close());

const about = { id: expect.any(String), time: expect.any(String), release: manifest.version };

it('reports an error with its user and tags, and without paths', async () => {
  const extra = { args: { filename: '/home/u/cat.png' } };
  expect(await client.captureException(new RangeError('Lost /home/u/cat.png'), extra)).toBe(true);
  const exception = { values: [{ type: 'RangeError', value: '********.png', stacktrace: expect.anything() }] };
  expect(received).toEqual([
    {
      ...about,
      user: { id: 'd5' },
      tags: { 'orvik.release': manifest.version },
      exception,
      extra: { args: { filename: '********.png' } },
      breadcrumbs: [],
    },
  ]);
  expect(JSON.stringify(received)).not.toContain('/home/u');
  expect(extra.args.filename).toBe('/home/u/cat.png');
});

it("reports a failed run of the back end without a word of the back end's own", async () => {
  const output = new TextEncoder().encode('secret plan');
  const failed = new InvokeCliError("bad reply.\n\nStdout: 'secret plan'", ['status', '/home/u/secret'], 1, output);
  expect(await client.captureException(failed)).toBe(true);
  errorToMessage(failed);
  await vi.waitFor(() => expect(received).toHaveLength(2));
  for (const report of received) {
    expect(report['exception']).toMatchObject({ values: [{ type: 'InvokeCliError', value: 'bad reply.' }] });
    expect(JSON.stringify(report)).not.toContain('secret');
  }
});

it('sends feedback alone when the user shares nothing else', async () => {
  shareLevel = 0;
  expect(await client.captureException(new Error('x'))).toBe(false);
  client.startSpan('open')();
  await client.captureFeedback({ message: 'More blue, please', email: 'mira@example.org' });
  expect(received).toEqual([
    {
      ...about,
      type: 'feedback',
      message: 'More blue, please',
      user: { id: 'd5', email: 'mira@example.org' },
      tags: { 'orvik.release': manifest.version },
      breadcrumbs: [],
    },
  ]);
});

it('sends what began together as one transaction, unless a dialog of the system held it up', async () => {
  for (const blocked of [true, false]) {
    const endScreen = client.startSpan('settings');
    const endList = client.startSpan('list /home/u/art');
    if (blocked) client.setSpanAttribute(expectedBlockingDialog, true);
    endScreen();
    endList();
    endList();
  }
  await vi.waitFor(() => expect(received).toHaveLength(1));
  expect(received[0]).toMatchObject({ type: 'transaction', transaction: 'settings', spans: [{ name: '********' }] });
});

it('says that feedback did not arrive, and keeps quiet about a lost error report', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  status = 500;
  await expect(client.captureFeedback({ message: 'x' })).rejects.toThrow(
    'The crash-report service responded with 500.',
  );
  expect(await client.captureException(new Error('x'))).toBe(false);
  client.address = '';
  await expect(client.captureFeedback({ message: 'x' })).rejects.toThrow("can't be sent");
  expect(await client.captureException(new Error('x'))).toBe(false);
  expect(received).toHaveLength(2);
});
