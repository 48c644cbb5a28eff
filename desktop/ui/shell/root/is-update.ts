import lt from 'semver/functions/lt.js';
import valid from 'semver/functions/valid.js';

/** Whether a version follows the last one; a text that is none has no followers. */
export const isUpdate = (last: string, version: string): boolean => valid(last) !== null && lt(last, version);
