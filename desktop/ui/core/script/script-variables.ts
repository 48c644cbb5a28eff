import { isRecord, type PayloadValidator } from '../commands/payload-validator.ts';
import { host } from '../system/host.ts';

export type ScriptVariables = Readonly<Record<string, string>>;

/**
 * Puts the values of "${name}" and "${env:NAME}" into a text. A reference without a value leaves nothing in its
 * place and is listed as missing.
 */
export function expandVariables(text: string, vars: ScriptVariables): { value: string; missing: string[] } {
  const missing: string[] = [];
  const value = text.replace(/\$\{([^}]+)\}/g, (_reference, name: string) => {
    const [source, key] = name.startsWith('env:') ? [host().boot.env, name.slice(4)] : [vars, name];
    if (Object.hasOwn(source, key)) return source[key]!;
    missing.push(name);
    return '';
  });
  return { value, missing };
}

/** "'a' is" or "'a', 'b' are". */
export function listMissing(names: readonly string[]): string {
  return `${names.map((name) => `'${name}'`).join(', ')}, which ${names.length === 1 ? 'is' : 'are'}`;
}

/** Expands every text inside a value. `label` says where in the case the value stands. */
export function substituteVars(
  value: unknown,
  vars: ScriptVariables,
  validator: PayloadValidator,
  label: string,
): unknown {
  if (typeof value === 'string') {
    const expanded = expandVariables(value, vars);
    if (expanded.missing.length) {
      const references = listMissing(expanded.missing.map((name) => `\${${name}}`));
      validator.addProblem(`${label} references ${references} not defined in 'vars' or the environment`);
    }
    return expanded.value;
  }
  if (Array.isArray(value)) {
    return value.map((element, index) => substituteVars(element, vars, validator, `${label}[${index}]`));
  }
  if (!isRecord(value)) return value;
  return Object.fromEntries(
    Object.entries(value).map(([key, member]) => [key, substituteVars(member, vars, validator, `${label}.${key}`)]),
  );
}
