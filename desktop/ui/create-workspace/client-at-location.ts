import { computed, inject, resource, type Signal } from '@angular/core';
import { toSignal } from '@angular/core/rxjs-interop';
import { map } from 'rxjs';
import { cmdDescribeConfig } from '../backend/index.ts';
import { ConsolidatedServerService } from '../connection/index.ts';
import { canonicalPath } from '../core/index.ts';
import type { CreateWorkspaceSession } from './create-workspace-model.ts';

/** A client without a stream works on depots of the older kind. */
export const isClassic = (stream: string): boolean => stream.split('/').length < 2;

/**
 * Tells at any time which client workspace has its root in a folder, and with which server its settings work. To be
 * called where a dialog is made; it has all clients looked for.
 */
export function watchClientAt(folder: Signal<string>) {
  const servers = inject(ConsolidatedServerService);
  const news = servers.onUpdateClientList$.pipe(map(() => new Map(servers.getClientsByRoot())));
  const clients = toSignal(news, { initialValue: new Map(servers.getClientsByRoot()) });
  servers.discoverSilently().catch(() => undefined);

  const client = computed(() => clients().get(canonicalPath(folder()))?.[0]?.client);
  const config = resource({
    params: () => (client() ? folder() : undefined),
    loader: ({ params: workdir }) => cmdDescribeConfig({ workdir }).catch(() => undefined),
  });
  return {
    client,
    notice: computed(() => (client() ? `Connected to workspace '${client()!.getClient()}'.` : '')),
    isLooking: config.isLoading,
    connection: computed(() => ({ xqport: config.value()?.getPort() ?? '', xquser: config.value()?.getUser() ?? '' })),
  };
}

export type ClientAtLocation = ReturnType<typeof watchClientAt>;

/** What a session says of the client that is there already. */
export function sessionClient({ client }: ClientAtLocation) {
  const found = client();
  return {
    hasClientAtLocation: found !== undefined,
    isClassicDepotClient: found !== undefined && isClassic(found.getStream()),
    clientName: found?.getClient(),
  } satisfies Partial<CreateWorkspaceSession>;
}
