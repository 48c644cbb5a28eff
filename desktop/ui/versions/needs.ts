/** Which local versions and which changelists of the server belong together. */
export abstract class ExchangesSource {
  /** Reads them anew. */
  abstract loadExchanges(workdir: string): Promise<void>;
}
