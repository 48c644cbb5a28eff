import { InteractionMode } from './command-descriptor.ts';
import { PayloadValidator } from './payload-validator.ts';

const readers = {
  text: (v: PayloadValidator) => v.requireString('f'),
  'text?': (v: PayloadValidator) => v.optionalString('f'),
  flag: (v: PayloadValidator) => v.requireBoolean('f'),
  'flag?': (v: PayloadValidator) => v.optionalBoolean('f'),
  'number?': (v: PayloadValidator) => v.optionalNumber('f'),
  texts: (v: PayloadValidator) => v.requireStringArray('f'),
  'texts?': (v: PayloadValidator) => v.optionalStringArray('f'),
  mode: (v: PayloadValidator) => v.requireEnum('f', InteractionMode),
  'mode?': (v: PayloadValidator) => v.optionalEnum('f', InteractionMode),
  'map?': (v: PayloadValidator) => v.optionalStringMap('f'),
};

it.each<[keyof typeof readers, unknown]>([
  ['text', ' a word '],
  ['text?', ''],
  ['flag', false],
  ['flag?', true],
  ['number?', 0],
  ['texts', []],
  ['texts?', ['a']],
  ['mode', 'callerDecided'],
  ['mode?', 'promptUser'],
  ['map?', { a: 'b' }],
])('reads %s from %o as it is', (reader, f) => {
  const validator = new PayloadValidator({ f });
  expect(readers[reader](validator)).toEqual(f);
  expect(validator.result(1)).toEqual({ outcome: 'valid', value: 1 });
});

const oneOf = "(one of: 'promptUser', 'callerDecided')";
it.each<[keyof typeof readers, unknown, unknown, string | undefined]>([
  ['text', null, '', "'f' is required"],
  ['text', 7, '', "'f' must be a string, got number"],
  ['text', '  ', '', "'f' must not be empty"],
  ['text?', null, undefined, undefined],
  ['text?', [], undefined, "'f' must be a string, got object"],
  ['flag', undefined, false, "'f' is required"],
  ['flag', 'true', false, "'f' must be a boolean (true or false), got string"],
  ['number?', '12', undefined, `'f' must be a finite number, got "12"`],
  ['number?', Number.NaN, undefined, "'f' must be a finite number, got NaN"],
  ['texts', undefined, [], "'f' is required"],
  ['texts', 'a', [], "'f' must be an array of strings"],
  ['texts', ['a', 2, null], [], "'f[1]' must be a string, got number"],
  ['texts?', ['a', 2], undefined, "'f' must be an array of strings"],
  ['mode', null, undefined, `'f' is required ${oneOf}`],
  ['mode', 'PromptUser', undefined, "'f' must be one of: 'promptUser', 'callerDecided', got 'PromptUser'"],
  ['mode?', 1, undefined, "'f' must be a string, got number"],
  ['map?', ['a'], undefined, "'f' must be an object mapping strings to strings"],
  ['map?', { a: 'b', c: {} }, undefined, "'f.c' must be a string, got object"],
])('reads %s from %o as %o and says: %s', (reader, f, fallback, problem) => {
  const validator = new PayloadValidator({ f });
  expect(readers[reader](validator)).toEqual(fallback);
  expect(validator.result(1)).toEqual(
    problem ? { outcome: 'invalid', error: problem } : { outcome: 'valid', value: 1 },
  );
});

it.each([
  [undefined, "'f' is required"],
  [['a'], "payload must be an object, got an array; 'f' is required"],
  ['a', "payload must be an object, got string; 'f' is required"],
  [{ f: 'a', g: 1, h: 2 }, "unknown fields: 'g', 'h'. Expected: 'f'"],
])('judges the payload %o as a whole: %s', (payload, error) => {
  const validator = new PayloadValidator(payload);
  validator.requireString('f');
  validator.rejectUnknownFields(['f']);
  expect(validator.result(1)).toEqual({ outcome: 'invalid', error });
});
