import { command, CommandId, InteractionMode, type RegisteredCommand } from '../../core/index.ts';
import { type ChangelistsService, DEFAULT_CHANGELIST } from '../../server-data/index.ts';
import type { SubmitUIFlowService } from './submit-flow.service.ts';

/** Why a changelist can't do without the description that its caller left out; nothing when it can. */
function whyDescribed(changelists: ChangelistsService, folder: string, changelist: string): string | undefined {
  const identified = 'and a change with no description cannot be identified afterwards.';
  if (changelist === DEFAULT_CHANGELIST)
    return `'description' is required: the default changelist carries none of its own, ${identified}`;
  const known = changelists.getPendingChangelist(folder, changelist)?.getChangelist();
  if (!known || known.getDesc().trim()) return undefined;
  return `'description' is required: changelist ${changelist} has no description set, ${identified}`;
}

export const submitCommand = (flow: SubmitUIFlowService, changelists: ChangelistsService): RegisteredCommand =>
  command({
    id: CommandId.SubmitChangelist,
    title: 'Submit Changelist…',
    category: 'Submit',
    description:
      'Submits a pending changelist to the Ravelint server. This is irreversible — a submitted change cannot be un-submitted, only corrected by a further submit. Interactively the submission dialog collects the description and options; a caller that has already decided supplies them in the payload.',
    check(payload, fields) {
      const decides = payload.interaction === InteractionMode.CallerDecided;
      if (!decides || !payload.workdir || payload.description?.trim()) return;
      const problem = whyDescribed(changelists, payload.workdir, payload.changelist);
      if (problem) fields.addProblem(problem);
    },
    run: (payload) => flow.submitUIFlow(payload.workdir, payload.changelist, payload),
  });
