import type { CrashReportEvent } from './crash-report-event.ts';
import { cleanUrls } from './crash-report-scrubbing.ts';

/** Set on the running span before a dialog of the system holds the window, so that its length means nothing. */
export const expectedBlockingDialog = 'orvik.expected_blocking_dialog';

/** The text editor logs this when a view closes while it is still being built; nothing is lost by it. */
const editorNoise = 'UNKNOWN service markerNavigationService';

const scrubbedFields = [
  'url',
  'lcp.url',
  'name',
  'description',
  'transaction',
  'source',
  'value',
  'filename',
  'abs_path',
  'query_string',
  'fragment',
  'formatted',
];
const scrubbed = new Set(scrubbedFields);
const scrubbedInErrors = new Set([...scrubbedFields, 'message']);

/** What decides over a report, read afresh for each one. */
export interface ReportingFacts {
  /** The user's choice: 0 shares nothing but feedback. */
  shareLevel: number;
  /** The back end's version text once known; a developer build's begins with "unknown". */
  backEndVersion: string | null;
}

/** Lets through what the user shares, without the paths, file names and e-mail address in it; null drops the event. */
export function filterCrashReport(event: CrashReportEvent, facts: ReportingFacts): CrashReportEvent | null {
  const isError = event.type === undefined;
  if (facts.shareLevel === 0 && event.type !== 'feedback') return null;
  if (isError && event.exception?.values?.[0]?.value?.includes(editorNoise)) return null;
  if (isError && facts.backEndVersion?.startsWith('unknown')) {
    console.log('Developer build detected, telemetry event triggered but suppressed.');
    return null;
  }
  if (event.type === 'transaction') {
    const measured = [event.contexts?.trace?.data, ...(event.spans ?? []).map((span) => span.data)];
    if (measured.some((data) => data?.[expectedBlockingDialog] === true)) return null;
  }
  event.breadcrumbs = [];
  cleanUrls(event, isError ? scrubbedInErrors : scrubbed);
  if (event.type !== 'feedback') delete event.user?.email;
  return event;
}
