import { ValidationOutcome, type ValidationResult } from '../commands/command-descriptor.ts';
import { InvocationOutcome } from '../commands/command-invoker.ts';
import { isRecord, PayloadValidator } from '../commands/payload-validator.ts';
import { AssertionKind, parseAssertion, type ScriptAssertion } from './script-assertions.ts';
import { expandVariables, listMissing, type ScriptVariables, substituteVars } from './script-variables.ts';

/** One command of a case, with what must hold before and after it. */
export interface ScriptStep {
  command: string;
  payload: unknown;
  expectedOutcome: InvocationOutcome;
  awaitBefore?: ScriptAssertion;
  awaitTimeoutMs: number;
  assertions: ScriptAssertion[];
  timeoutMs: number;
}

export interface ScriptCase {
  name: string;
  steps: ScriptStep[];
}

/** Reads the content of a case file, or names everything that is wrong with it. */
export function parseScriptCase(content: unknown): ValidationResult<ScriptCase> {
  const validator = new PayloadValidator(content);
  const name = validator.requireString('name');
  const givenVars = validator.optionalStringMap('vars') ?? {};
  validator.rejectUnknownFields(['name', 'vars', 'steps']);
  const records = readList(isRecord(content) ? content['steps'] : undefined, validator);

  const vars: Record<string, string> = {};
  for (const [key, text] of Object.entries(givenVars)) {
    const { value, missing } = expandVariables(text, {});
    if (!missing.length) vars[key] = value;
    else {
      validator.addProblem(
        `'vars.${key}' references ${listMissing(missing)} not set. A var may reference \${env:NAME} but not another var.`,
      );
    }
  }

  const steps: ScriptStep[] = [];
  for (const [index, record] of records.entries()) {
    const step = parseStep(record, vars, `steps[${index}]`);
    if (step.outcome === ValidationOutcome.Valid) steps.push(step.value);
    else validator.addProblem(`steps[${index}]: ${step.error}`);
  }
  if (!records.length) validator.addProblem("'steps' must contain at least one step");
  return validator.result({ name, steps });
}

function readList(steps: unknown, validator: PayloadValidator): unknown[] {
  if (Array.isArray(steps)) return steps;
  validator.addProblem(steps === undefined || steps === null ? "'steps' is required" : "'steps' must be an array");
  return [];
}

function parseStep(content: unknown, vars: ScriptVariables, label: string): ValidationResult<ScriptStep> {
  const validator = new PayloadValidator(content);
  const record = isRecord(content) ? content : {};
  const command = validator.requireString('command');
  const timeoutMs = validator.optionalNumber('timeoutMs') ?? 60_000;
  const awaitTimeoutMs = validator.optionalNumber('awaitTimeoutMs') ?? 15_000;
  validator.rejectUnknownFields(['command', 'payload', 'expect', 'await', 'awaitTimeoutMs', 'assert', 'timeoutMs']);
  const payload = substituteVars(record['payload'], vars, validator, `${label}.payload`);
  const expectedOutcome = parseExpect(record['expect'], validator);

  const awaited = record['await'] ?? undefined;
  const awaitBefore = awaited === undefined ? undefined : parseAssertion(awaited, vars, validator, `${label}.await`);
  if (awaitBefore?.kind === AssertionKind.Result) {
    validator.addProblem(
      `${label}.await must target 'state'; a 'result' predicate has nothing to poll before the command runs.`,
    );
  }

  const asserted = record['assert'] ?? [];
  if (!Array.isArray(asserted)) validator.addProblem(`${label}.assert must be an array`);
  const assertions = (Array.isArray(asserted) ? asserted : []).flatMap(
    (each, index) => parseAssertion(each, vars, validator, `${label}.assert[${index}]`) ?? [],
  );
  return validator.result({
    command,
    payload,
    expectedOutcome,
    awaitBefore,
    awaitTimeoutMs,
    assertions,
    timeoutMs,
  });
}

function parseExpect(expect: unknown, parent: PayloadValidator): InvocationOutcome {
  const fields = new PayloadValidator(expect);
  const outcome = fields.optionalEnum('outcome', InvocationOutcome) ?? InvocationOutcome.Proceeded;
  fields.rejectUnknownFields(['outcome']);
  const reading = fields.result(outcome);
  if (reading.outcome === ValidationOutcome.Valid) return reading.value;
  parent.addProblem(`'expect': ${reading.error}`);
  return InvocationOutcome.Proceeded;
}
