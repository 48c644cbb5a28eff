/** Knows the server on which a workspace's changelists are talked over. */
export abstract class CodeReviewService {
  /** Finds out whether there is one. */
  abstract ensureAvailabilityProbed(workdir: string): unknown;
  /** Its address, or the empty text. */
  abstract getQuorelUrl(workdir: string): string;
}
