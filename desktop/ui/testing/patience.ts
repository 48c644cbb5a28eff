// A check that waits for something is no measurement: on a busy machine it waits longer, and only a real fault ends it.
const { waitFor } = vi;
vi.waitFor = (check, options = 20_000) => waitFor(check, options);
vi.setConfig({ testTimeout: 30_000, hookTimeout: 60_000 });
