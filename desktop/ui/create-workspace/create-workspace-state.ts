import { Injectable } from '@angular/core';
import type { StateContributor, StateFields } from '../core/index.ts';
import { CreateWorkspaceMode } from './create-workspace-model.ts';

/** What is on screen while a workspace is being created. */
export const CreateWorkspaceStep = {
  None: 'none',
  ChooseKind: 'chooseKind',
  Connect: 'connect',
  Local: 'local',
  NewClient: 'newClient',
  Template: 'template',
  ExistingClient: 'existingClient',
  Creating: 'creating',
} as const;
export type CreateWorkspaceStep = (typeof CreateWorkspaceStep)[keyof typeof CreateWorkspaceStep];

/** The step at which the dialog of one way is on screen. */
export function stepForMode(mode: CreateWorkspaceMode): CreateWorkspaceStep {
  if (mode === CreateWorkspaceMode.New) return CreateWorkspaceStep.NewClient;
  if (mode === CreateWorkspaceMode.Template) return CreateWorkspaceStep.Template;
  return mode === CreateWorkspaceMode.Existing ? CreateWorkspaceStep.ExistingClient : CreateWorkspaceStep.Local;
}

const noFields = {
  name: '',
  parentDir: '',
  resolvedPath: '',
  xqport: '',
  xquser: '',
  depot: '',
  stream: '',
  clientName: '',
};

/** Shows calling programs how far the creation of a workspace has come. */
@Injectable({ providedIn: 'root' })
export class CreateWorkspaceState implements StateContributor {
  private step: CreateWorkspaceStep = CreateWorkspaceStep.None;
  private fields = noFields;
  private lastError: string | null = null;

  readonly stateKey = 'app.create-workspace';
  readonly stateDescription =
    "The create-workspace wizard's current step and the values collected so far. Empty when the wizard is not open. Written by CreateWorkspaceUIFlowService as it advances.";
  readonly stateFields: StateFields<CreateWorkspaceState> = {
    step: {
      type: 'string',
      doc: "Which step is on screen: 'none' | 'chooseKind' | 'connect' | 'local' | 'newClient' | 'template' | 'existingClient' | 'creating'. 'none' means the wizard is closed.",
    },
    open: { type: 'boolean', doc: 'Convenience for step !== none. The field to wait on when driving the wizard.' },
    name: { type: 'string', doc: 'Workspace name collected so far. Empty before the name step.' },
    parentDir: {
      type: 'string',
      doc: 'Directory the workspace will be created under. Empty before the location step.',
    },
    resolvedPath: {
      type: 'string',
      doc: 'Where the workspace will actually land — parentDir plus the name when the name is part of the path. This is the value to assert against on disk afterwards.',
    },
    xqport: { type: 'string', doc: 'Server chosen, when this run creates a Ravelint client.' },
    xquser: { type: 'string', doc: 'User chosen, when this run creates a Ravelint client.' },
    depot: { type: 'string', doc: 'Depot chosen, for the new-client step.' },
    stream: { type: 'string', doc: 'Stream chosen, for the new-client step.' },
    clientName: { type: 'string', doc: 'Existing or template client chosen, where applicable.' },
    lastError: {
      type: 'string|null',
      doc: 'The most recent validation or execution failure shown to the user, or null. Survives the step advancing, so a caller can read why a run stopped.',
    },
  };

  setStep(step: CreateWorkspaceStep): void {
    this.step = step;
  }

  setFields(fields: Partial<typeof noFields>): void {
    this.fields = { ...this.fields, ...fields };
  }

  setLastError(text: string | null): void {
    this.lastError = text;
  }

  /** The last error stays readable. */
  clear(): void {
    this.step = CreateWorkspaceStep.None;
    this.fields = noFields;
  }

  getStateSnapshot() {
    return { step: this.step, open: this.step !== CreateWorkspaceStep.None, ...this.fields, lastError: this.lastError };
  }
}
