import { mkdirSync } from 'node:fs';
import { TestBed } from '@angular/core/testing';
import { installNodeHost } from '../../testing/node-host.ts';
import { CommandBus } from '../commands/command-bus.ts';
import { CommandId } from '../commands/command-id.ts';
import { DiskNavigationService } from './disk-navigation.service.ts';
import { WorkspaceCommands } from './workspace-commands.ts';

it('runs a command once for a double click that may ask something, or that nothing may run beside', async () => {
  const workdir = installNodeHost().boot.home;
  mkdirSync(`${workdir}/.orvik`);
  const ran: string[] = [];
  const asking = { id: CommandId.SubmitChangelist, payloadSchema: { workdir: '', interaction: '' } };
  const silent = { id: CommandId.FilesRefreshAll, payloadSchema: { workdir: '' } };
  const exclusive = {
    id: CommandId.VersionCreate,
    payloadSchema: { workdir: '' },
    when: () => !ran.includes('version.create'),
  };
  for (const each of [asking, silent, exclusive])
    TestBed.inject(CommandBus).register({ ...each, title: '', category: '', description: '' }, () =>
      Promise.resolve(ran.push(each.id) > 0),
    );
  await TestBed.inject(DiskNavigationService).navigateToDir(workdir, true);
  const button = document.body.appendChild(document.createElement('button'));
  const doubleClick = (): void => {
    for (const detail of [1, 2]) button.dispatchEvent(new MouseEvent('click', { detail, bubbles: true }));
  };
  const commands = TestBed.inject(WorkspaceCommands);
  button.onclick = () => void commands.run(CommandId.FilesRefreshAll, { patterns: [] });
  doubleClick();
  button.onclick = () => void commands.run(CommandId.SubmitChangelist, { changelist: '7' });
  doubleClick();
  button.onclick = () => void commands.run(CommandId.VersionCreate);
  doubleClick();
  button.remove();
  const { FilesRefreshAll, SubmitChangelist, VersionCreate } = CommandId;
  expect(ran).toEqual([FilesRefreshAll, FilesRefreshAll, SubmitChangelist, VersionCreate]);
});
