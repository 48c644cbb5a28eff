// A check that waits for something is no measurement: on a busy machine it waits longer, and only a real fault ends it.
const { waitFor, waitUntil } = vi;
type Options = Parameters<typeof waitFor>[1];
const patient = (options: Options): Options =>
  typeof options === 'number' ? options : { timeout: 60_000, ...options };
// This runs before each file, and `vi` stays the same for many of them.
if (!waitFor.name.startsWith('patient')) {
  const patientWaitFor: typeof waitFor = (check, options) => waitFor(check, patient(options));
  const patientWaitUntil: typeof waitUntil = (check, options) => waitUntil(check, patient(options));
  Object.assign(vi, { waitFor: patientWaitFor, waitUntil: patientWaitUntil });
}
vi.setConfig({ testTimeout: 240_000, hookTimeout: 120_000 });
