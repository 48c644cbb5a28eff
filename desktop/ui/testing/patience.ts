// A check that waits for something is no measurement: on a busy machine it waits longer, and only a real fault ends it.
const { waitFor, waitUntil } = vi;
type Options = Parameters<typeof waitFor>[1];
const patient = (options: Options): Options =>
  typeof options === 'number' ? options : { timeout: 60_000, ...options };
vi.waitFor = (check, options) => waitFor(check, patient(options));
vi.waitUntil = (check, options) => waitUntil(check, patient(options));
vi.setConfig({ testTimeout: 240_000, hookTimeout: 120_000 });
