type Change = 'added' | 'modified' | 'deleted';

const changes: Readonly<Record<string, Change>> = {
  add: 'added',
  'move/add': 'added',
  edit: 'modified',
  delete: 'deleted',
  'move/delete': 'deleted',
};

/** What a file is open for, or was submitted as. What each list makes of actions that people don't choose is its own. */
export const changeOfAction = (action: string): Change | undefined => changes[action];

const looks: Readonly<Record<string, Change>> = { a: 'added', e: 'modified', d: 'deleted' };

/** The colour of a file that an action is about to touch. A sync says "added" where a changelist says "add". */
export const lookOfAction = (action: string): Change | 'other' => looks[action.charAt(0)] ?? 'other';
