/** Parks open files on the server. */
export abstract class ShelvingUIFlowService {
  /** All files of the changelist, unless some are named as the server knows them. */
  abstract shelveUIFlow(workdir: string, changelist: string, paths?: string[]): Promise<unknown>;
}
