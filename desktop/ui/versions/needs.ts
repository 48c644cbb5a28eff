import { Injectable } from '@angular/core';

/** Which local versions and which changelists of the server belong together. Without a server, none do. */
@Injectable({ providedIn: 'root', useFactory: () => ({ loadExchanges: () => Promise.resolve() }) })
export abstract class ExchangesSource {
  /** Reads them anew. */
  abstract loadExchanges(workdir: string): Promise<void>;
}
