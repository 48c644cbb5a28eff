// A check that waits for something is no measurement: on a busy machine it waits longer, and only a real fault ends it.
const { waitFor, waitUntil } = vi;
const options = { timeout: 120_000 };
const patientWaitFor: typeof waitFor = (check) => waitFor(check, options);
const patientWaitUntil: typeof waitUntil = (check) => waitUntil(check, options);
Object.assign(vi, { waitFor: patientWaitFor, waitUntil: patientWaitUntil });
// Setting up a server takes a hundred runs of the back end, and each of them seconds where others want the processor.
vi.setConfig({ testTimeout: 900_000, hookTimeout: 900_000 });

// What a test has replaced by `vi` is back for the next one.
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllEnvs();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});
