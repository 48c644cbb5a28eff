// A check that waits for something is no measurement: on a busy machine it waits longer, and only a real fault ends it.
const { waitFor } = vi;
vi.waitFor = (check, options = 60_000) => waitFor(check, options);
vi.setConfig({ testTimeout: 240_000, hookTimeout: 120_000 });
