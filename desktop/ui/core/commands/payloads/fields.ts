import { tidyPath } from '../../files/paths.ts';
import { InteractionMode } from '../command-descriptor.ts';
import type { PayloadValidator } from '../payload-validator.ts';

/** A field of a payload: what calling programs are told about it, and how it is read from what they send. */
export interface Field<T = unknown> {
  readonly doc: string;
  read(payload: PayloadValidator, name: string): T;
}
export type Fields = Readonly<Record<string, Field>>;

/** The payload that has these fields. One that can be read as undefined may be left out. */
export type PayloadOf<F extends Fields> = {
  [K in keyof F as undefined extends ValueOf<F[K]> ? never : K]: ValueOf<F[K]>;
} & {
  [K in keyof F as undefined extends ValueOf<F[K]> ? K : never]?: ValueOf<F[K]>;
};
type ValueOf<F extends Field> = ReturnType<F['read']>;

/** Makes the function that describes fields of one kind. */
const kind =
  <T>(read: Field<T>['read']) =>
  (doc: string): Field<T> => ({ doc, read });

export const text = kind((payload, name) => payload.requireString(name));
export const optionalText = kind((payload, name) => payload.optionalString(name));
export const flag = kind((payload, name) => payload.requireBoolean(name));
export const optionalFlag = kind((payload, name) => payload.optionalBoolean(name));
export const optionalNumber = kind((payload, name) => payload.optionalNumber(name));
export const texts = kind((payload, name) => payload.requireStringArray(name));
export const optionalTexts = kind((payload, name) => payload.optionalStringArray(name));

/** Callers may write the path of a workspace as they like; the window knows it in one form alone. */
export const workspaceFolder = kind((payload, name) => tidyPath(payload.requireString(name)));
export const workdir = workspaceFolder('string (workspace path)');

/** Who answers what the command may ask. A payload without it is refused, whatever stands in for it here. */
export const interactionMode = kind(
  (payload, name) => payload.requireEnum(name, InteractionMode) ?? InteractionMode.PromptUser,
);
/** The answers that a caller gives beforehand: the id of a gate to the id of an option. */
export const gateAnswers = kind((payload, name) => payload.optionalStringMap(name));
