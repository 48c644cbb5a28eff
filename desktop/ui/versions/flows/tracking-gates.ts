import type { DecisionGate } from '../../core/index.ts';

/** The one item that a question is about. */
export interface SingleTarget {
  relpath: string;
  isDir: boolean;
}

interface GateTexts {
  several: [title: string, prompt: string];
  directory: [title: string, prompt: string];
  file: [title: string, prompt: string];
}

function textsFor(
  { several, directory, file }: GateTexts,
  target: SingleTarget | null,
): { title: string; prompt: string } {
  const [title, prompt] = target ? (target.isDir ? directory : file) : several;
  return { title, prompt };
}

const factsOf = (count: number, target: SingleTarget | null): DecisionGate['facts'] => ({
  pathCount: count,
  isDirectory: target?.isDir ?? false,
  singleTarget: target?.relpath ?? '',
});

export function trackGate(count: number, target: SingleTarget | null): DecisionGate {
  const texts: GateTexts = {
    several: [
      'Track Items',
      `Track local changes of ${count} selected items. Tracking them allows you to create local versions with their contents.`,
    ],
    directory: [
      'Track Directory',
      `Track local changes to any files within '${target?.relpath}' and its subdirectories. Tracking this directory allows you to create local versions with its contents.`,
    ],
    file: [
      'Track File',
      `Track local changes of '${target?.relpath}'. Tracking this file allows you to create local versions with it.`,
    ],
  };
  return {
    id: 'workspace.include-files.confirm',
    ...textsFor(texts, target),
    facts: factsOf(count, target),
    options: [
      {
        id: 'track',
        label: 'Track',
        description: 'Start tracking local changes to these items.',
        icon: 'tablerSquareCheck',
        enabled: true,
      },
    ],
  };
}

export function stopTrackingGate(count: number, target: SingleTarget | null): DecisionGate {
  const texts: GateTexts = {
    several: ['Stop tracking items', `Stop tracking changes of ${count} selected items.`],
    directory: [
      'Stop tracking directory',
      `Stop tracking any files within '${target?.relpath}' and its subdirectories.`,
    ],
    file: ['Stop tracking file', `Stop tracking changes of '${target?.relpath}'.`],
  };
  return {
    id: 'workspace.exclude-files.confirm',
    ...textsFor(texts, target),
    facts: factsOf(count, target),
    options: [
      {
        id: 'stopTracking',
        label: 'Stop tracking',
        description: 'Stop watching these items for local changes. Nothing is deleted.',
        icon: 'tablerCircleX',
        enabled: true,
      },
    ],
  };
}
