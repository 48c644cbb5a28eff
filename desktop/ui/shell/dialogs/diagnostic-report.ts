import { stringify } from 'yaml';
import { errorToMessage, runCommand } from '../../backend/index.ts';
import { getAppVersionString, isRecord, LogSeverity, type LogEntry } from '../../core/index.ts';
import { isSensitive } from './env-variables.ts';

export interface DiagnosticFacts {
  workdir: string;
  absPath: string;
  xqservers: readonly string[];
  log: readonly LogEntry[];
}

/** Everything that support needs to know of a set-up, as one text to read and to pass on. */
export async function diagnosticReport({ workdir, absPath, xqservers, log }: DiagnosticFacts): Promise<string> {
  const currentDate = new Date().toISOString();
  const [info, config] = await Promise.all([
    // Without a server there is nothing to describe, and that is worth knowing too.
    describe('info', workdir).catch((error: unknown) => errorToMessage(error).trim()),
    describe('config', workdir),
  ]);
  const report = {
    currentDate,
    app: { version: getAppVersionString(), location: location.href, workdir, absPath, xqservers },
    cli: { info, config },
    logs: log.map(({ message, severity }) => (severity === LogSeverity.Error ? `${message} (ERROR)` : message)),
  };
  return stringify(report, { lineWidth: 0, aliasDuplicateObjects: false }).trim();
}

async function describe(what: 'info' | 'config', workdir: string): Promise<unknown> {
  const reply: unknown = JSON.parse(await runCommand('json', ['describe', what, '--workdir', workdir]));
  return withoutSecrets((isRecord(reply) && reply['body']) || reply);
}

/** People send this report to others, so no password may be in it. */
function withoutSecrets(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(withoutSecrets);
  if (!isRecord(value)) return value;
  const record = Object.fromEntries(Object.entries(value).map(([key, part]) => [key, withoutSecrets(part)]));
  const { name } = record;
  return typeof name === 'string' && isSensitive(name) && record['value'] ? { ...record, value: '<masked>' } : record;
}
