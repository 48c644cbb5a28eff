import { command, CommandId, type RegisteredCommand } from '../../core/index.ts';
import type { FileOpenUIFlowService } from './file-open-ui-flow.service.ts';

export const fileOpenCommand = (flows: FileOpenUIFlowService): RegisteredCommand =>
  command({
    id: CommandId.FilesOpen,
    title: 'Open File',
    category: 'Files',
    description:
      'Checks the file out if needed, then opens it in the default application. Asks whether to open read-only if the check out could not be completed.',
    run: (payload) => flows.openFileByPathUIFlow(payload.workdir, payload.path),
  });
