import { errorTextFor } from './error-texts.ts';
import { InvokeCliError, InvokeCliErrorReason, OrvikError } from './errors.ts';
import { redactArgs, shownOutput } from './redaction.ts';

type CrashReporter = (error: Error, details: { args: string[] }) => void;

let reportCrash: CrashReporter = () => {};

/** Says where failures go that are worth a crash report. */
export function setCrashReporter(reporter: CrashReporter): void {
  reportCrash = reporter;
}

const internalError = 'an internal error occurred, please check the logs for more information';

function reasonText(error: InvokeCliError): string {
  switch (error.reason) {
    case undefined:
      return internalError;
    case InvokeCliErrorReason.ExecutableMissing:
      return "Orvik's command-line component could not be found. Try reinstalling Orvik -- your antivirus software may have quarantined it.";
    case InvokeCliErrorReason.CommandRejected:
      return error.message;
    case InvokeCliErrorReason.OsResourceExhausted:
      return "Your computer is low on memory or virtual memory (paging file) space, which prevented Orvik's command-line component from starting. Free up memory or increase your paging file size and try again.";
  }
}

/** What a person reads of anything that was thrown. Never fails; a failed run of the back end is logged by the way. */
export function errorToMessage(thrown: unknown): string {
  const value = (thrown as { error?: unknown } | null | undefined)?.error || thrown;
  if (value === undefined || value === null) return 'unknown error';
  if (typeof value === 'string') return value;
  if (value instanceof InvokeCliError) {
    logInvokeCliError(value);
    return reasonText(value);
  }
  const { message, category, code } = value as { message?: unknown; category?: unknown; code?: unknown };
  if (message && typeof message !== 'string') {
    console.log(value);
    console.error(message);
  }
  const known = typeof category === 'string' && typeof code === 'number' && errorTextFor(category, code);
  return known || (typeof message === 'string' && message) || 'unknown error';
}

/** The same with the back end's own words behind it, where only these name the file that is in the way, or who has it. */
export function errorToFullMessage(thrown: unknown): string {
  const text = errorToMessage(thrown);
  const own = thrown instanceof OrvikError ? thrown.message : '';
  return own.includes('//') && own !== text ? `${text} ${own}` : text;
}

/** Logs a failed run of the back end. Answers false for anything else, which the caller then throws on. */
export function logInvokeCliError(error: unknown): error is InvokeCliError {
  if (!(error instanceof InvokeCliError)) return false;
  const args = redactArgs(error.args);
  const text = `Caught a InvokeCliError: ${error.message}\n\nArgs: ${JSON.stringify(args)}\n\nBuffer: ${shownOutput(error.args, error.output)}`;
  if (error.reportable) {
    console.error(text);
    reportCrash(error.forCrashReport(), { args });
  } else {
    console.warn(text);
  }
  return true;
}
