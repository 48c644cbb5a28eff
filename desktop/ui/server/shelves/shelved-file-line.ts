import type { ProtoXQChangeFileResponse } from '../../schema/index.ts';
import type { FileLine } from '../../widgets/index.ts';

const effects: Readonly<Record<string, FileLine['effect']>> = {
  add: 'added',
  edit: 'edited',
  delete: 'deleted',
  'move/add': 'added',
  'move/delete': 'deleted',
};

/** A file that goes to a shelf or comes from one. Of actions that people don't choose themselves there is no icon. */
export function shelvedFileLine(file: ProtoXQChangeFileResponse, revision = ''): FileLine {
  const action = file.getAction();
  const effect = effects[action];
  return {
    path: file.getDepotfile(),
    effect: effect ?? 'other',
    tooltip: effect ? action : '',
    isMove: action.startsWith('move/'),
    revision,
    amount: `[${file.getType()}]`,
  };
}
