import { CommandId, type MenuTemplateItem, type WorkspaceCommands } from '../../core/index.ts';
import type { ExperimentTreeNode } from './experiment-tree.ts';

type Commands = Pick<WorkspaceCommands, 'run'>;

/** Goes to the experiment of a card. */
export function makeActive({ experiment, isMain }: ExperimentTreeNode, commands: Commands): void {
  void commands.run(CommandId.ExperimentOpen, isMain ? {} : { name: experiment.getName() });
}

export function buildExperimentMenu(
  node: ExperimentTreeNode,
  isActive: boolean,
  commands: Commands,
): MenuTemplateItem[] {
  const { isMain, children } = node;
  const name = node.experiment.getName();
  return [
    { label: 'Make Active', enabled: !isActive, click: () => makeActive(node, commands) },
    { label: 'Edit details', visible: !isMain, click: () => commands.run(CommandId.ExperimentEdit, { name }) },
    { label: 'Apply to Main', visible: !isMain, click: () => commands.run(CommandId.ExperimentClose, { name }) },
    {
      label: 'Delete',
      visible: !isMain && !isActive && !children.length,
      click: () => commands.run(CommandId.ExperimentDelete, { name }),
    },
    {
      label: 'New Experiment',
      click: () => commands.run(CommandId.ExperimentCreateChild, isMain ? {} : { parentName: name }),
    },
  ];
}

export const buildExperimentFileMenu = (name: string, paths: string[], commands: Commands): MenuTemplateItem[] => [
  {
    label: 'Diff against Main…',
    click: () => commands.run(CommandId.DiffExperimentAgainstRoot, { name, paths }),
  },
];
