import { Injectable } from '@angular/core';
import { appendToFile, getAppData, joinPath } from '../../core/index.ts';
import type { AgentRun } from './agent-run.ts';

/** Fields without a value are left out. */
export interface AuditEntry extends Partial<Pick<AgentRun, 'status' | 'usage' | 'chainId' | 'clNumber' | 'workdir'>> {
  action: 'started' | 'completed' | 'applied-fix' | 'applied-description';
  runId: string;
  type: AgentRun['type'];
  provider: AgentRun['provider'];
  error?: string;
  fileCount?: number;
}

/** Keeps a trace on the disk of everything that assistants were asked and allowed to do. */
@Injectable({ providedIn: 'root' })
export class AuditService {
  log(entry: AuditEntry): void {
    const line = `${JSON.stringify({ ts: new Date().toISOString(), ...entry })}\n`;
    appendToFile(joinPath(getAppData(), 'agent-audit.log'), line).catch((error: unknown) =>
      console.warn('[agent-audit] failed to write log entry:', error),
    );
  }
}
