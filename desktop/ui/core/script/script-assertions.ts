import { isRecord, PayloadValidator } from '../commands/payload-validator.ts';
import { ValidationOutcome } from '../commands/command-descriptor.ts';
import { type ScriptVariables, substituteVars } from './script-variables.ts';

export const AssertionOp = {
  Eq: 'eq',
  Ne: 'ne',
  Gt: 'gt',
  Gte: 'gte',
  Lt: 'lt',
  Lte: 'lte',
  Contains: 'contains',
  Matches: 'matches',
  Exists: 'exists',
} as const;
export type AssertionOp = (typeof AssertionOp)[keyof typeof AssertionOp];

export const AssertionKind = { State: 'state', Result: 'result' } as const;
export type AssertionKind = (typeof AssertionKind)[keyof typeof AssertionKind];

/** What a script expects of the application's state or of a command's result. */
export interface ScriptAssertion {
  kind: AssertionKind;
  /** Empty for a result. */
  stateKey: string;
  /** Members and list indices joined by dots: "details.files.0.path". */
  path: string;
  op: AssertionOp;
  value?: unknown;
}

export interface AssertionResult {
  /** What was read. */
  target: string;
  op: AssertionOp;
  expected?: unknown;
  actual?: unknown;
  passed: boolean;
  /** Empty when passed. */
  message: string;
}

/** Reads one assertion of a case; its faults go to `parent`, behind the label that says where it stands. */
export function parseAssertion(
  record: unknown,
  vars: ScriptVariables,
  parent: PayloadValidator,
  label: string,
): ScriptAssertion | undefined {
  const fields = new PayloadValidator(record);
  const state = fields.optionalString('state');
  const field = fields.optionalString('field');
  const result = fields.optionalString('result');
  const op = fields.requireEnum('op', AssertionOp);
  fields.rejectUnknownFields(['state', 'field', 'result', 'op', 'value']);
  if (state && result) {
    fields.addProblem("'state' and 'result' are mutually exclusive — an assertion reads one or the other");
  } else if (!state && !result) fields.addProblem("one of 'state' (with 'field') or 'result' is required");
  else if (state && !field) fields.addProblem("'field' is required alongside 'state'");
  else if (result && field) {
    fields.addProblem("'field' belongs with 'state'; a result assertion puts its path in 'result'");
  }
  const given = isRecord(record) ? record['value'] : undefined;
  const value = substituteVars(given, vars, fields, `${label}.value`);

  const reading = fields.result<ScriptAssertion>({
    kind: state ? AssertionKind.State : AssertionKind.Result,
    stateKey: state ?? '',
    path: (state ? field : result) ?? '',
    op: op ?? AssertionOp.Exists,
    value,
  });
  if (reading.outcome === ValidationOutcome.Valid) return reading.value;
  parent.addProblem(`${label}: ${reading.error}`);
  return undefined;
}

/** Follows a path into a value; nothing where it leads nowhere. */
export function readValuePath(value: unknown, path: string): unknown {
  if (!path) return value;
  return path.split('.').reduce<unknown>((found, segment) => {
    if (Array.isArray(found)) return /^\d+$/.test(segment) ? (found[Number(segment)] as unknown) : undefined;
    return isRecord(found) && Object.hasOwn(found, segment) ? found[segment] : undefined;
  }, value);
}

export function deepEqual(a: unknown, b: unknown): boolean {
  if (a === b) return true;
  if (Array.isArray(a) && Array.isArray(b)) {
    return a.length === b.length && a.every((element, index) => deepEqual(element, b[index]));
  }
  if (!isRecord(a) || !isRecord(b)) return false;
  const keys = Object.keys(a);
  return (
    keys.length === Object.keys(b).length && keys.every((key) => Object.hasOwn(b, key) && deepEqual(a[key], b[key]))
  );
}

function describeValue(value: unknown): string {
  return JSON.stringify(value) ?? 'undefined';
}

export function evaluateAssertion(assertion: ScriptAssertion, actual: unknown): AssertionResult {
  const { stateKey, path, op, value: expected } = assertion;
  const target = stateKey ? `${stateKey}.${path}` : path;
  const message = whyNot(target, op, expected, actual);
  return { target, op, expected, actual, passed: !message, message };
}

/** The empty text when the assertion holds. */
function whyNot(target: string, op: AssertionOp, expected: unknown, actual: unknown): string {
  const e = describeValue(expected);
  const a = describeValue(actual);
  const unless = (holds: boolean, message: string) => (holds ? '' : message);
  switch (op) {
    case 'exists': {
      const exists = actual !== undefined && actual !== null;
      return expected === undefined || expected === true
        ? unless(exists, `expected ${target} to exist, but it is ${a}`)
        : unless(!exists, `expected ${target} not to exist, but it is ${a}`);
    }
    case 'eq':
      return unless(deepEqual(actual, expected), `expected ${target} to equal ${e}, got ${a}`);
    case 'ne':
      return unless(!deepEqual(actual, expected), `expected ${target} not to equal ${e}`);
    case 'contains':
      if (Array.isArray(actual)) {
        const found = actual.some((element) => deepEqual(element, expected));
        return unless(found, `expected ${target} to contain ${e}, got ${a}`);
      }
      if (typeof actual !== 'string') return `'contains' needs a string or an array — ${target} is ${a}`;
      if (typeof expected !== 'string') return `'contains' against the string ${target} needs a string, got ${e}`;
      return unless(actual.includes(expected), `expected ${target} to contain ${e}, got ${a}`);
    case 'matches':
      if (typeof actual !== 'string') return `'matches' needs a string — ${target} is ${a}`;
      if (typeof expected !== 'string') return `'matches' needs a pattern string, got ${e}`;
      try {
        return unless(new RegExp(expected).test(actual), `expected ${target} to match ${e}, got ${a}`);
      } catch {
        return `'matches' pattern ${e} is not a valid regular expression`;
      }
    default: {
      if (typeof actual !== 'number' || typeof expected !== 'number') {
        return `'${op}' needs a number on both sides — ${target} is ${a} and the expected value is ${e}`;
      }
      const holds = {
        gt: actual > expected,
        gte: actual >= expected,
        lt: actual < expected,
        lte: actual <= expected,
      }[op];
      return unless(holds, `expected ${target} ${op} ${expected}, got ${actual}`);
    }
  }
}
