import { isTruthy, keep } from '../../../core/fields';
import type { HostRecord } from '../../../core/objectSerializer';
import type { Process } from '../../data/task/process';
import { type ProcessingParameters, ProcessingTask } from './processingTask';

/** The back-end's answer about a tour, or about the only processing that is open. */
export interface FinalizeResult {
  refId?: string;
  result: unknown;
}

/** The ids of a tour on the device. */
export interface FinalizedTour {
  refId: string;
  taskRefId: string;
  /** In the form of the back-end. */
  packingList?: HostRecord[];
}

export interface FinalizingParameters extends ProcessingParameters {
  processList: FinalizedTour[];
}

export const tourIdsOf = ({ refId, taskRefId }: Process): FinalizedTour => ({ refId, taskRefId });

/** The base class of the request that finalises tours, and of the one that asks whether this is allowed. */
export abstract class FinalizingTask extends ProcessingTask<FinalizeResult[], FinalizingParameters> {
  /**
   * Returns the data of these tours, which belong to one processing. The caller adds the identifier of the processing.
   */
  protected abstract describe(tours: readonly FinalizedTour[]): HostRecord;

  async execute(): Promise<FinalizeResult[]> {
    if (this.isOrderManagement) {
      const UniqueIdentifier = this.findOpen();
      if (!UniqueIdentifier) return this.unopened;
      const [entry] = await this.finalize([{ UniqueIdentifier }]);
      return [{ result: entry?.ResponseStatus }];
    }
    const tours = new Map<unknown, FinalizedTour[]>();
    for (const tour of this.parameters.processList) {
      const identifier = this.findOpen(tour);
      if (identifier) tours.set(identifier, [...(tours.get(identifier) ?? []), tour]);
    }
    const entries = await this.finalize(
      Array.from(tours, ([UniqueIdentifier, together]) => ({ UniqueIdentifier, ...this.describe(together) })),
    );
    const results: FinalizeResult[] = [];
    for (const { UniqueIdentifier, Result } of entries)
      for (const { refId } of tours.get(UniqueIdentifier) ?? []) results.push({ refId, result: Result });
    return results;
  }

  override async executeTrainingMode(): Promise<FinalizeResult[]> {
    if (this.isOrderManagement) return super.executeTrainingMode();
    return this.parameters.processList.map(({ refId }) => ({ refId, result: true }));
  }

  private async finalize(FinalizeParameter: HostRecord[]) {
    const { webserviceInterface, directHostId } = this.parameters;
    const DirectHostId = webserviceInterface === 'DirectHostInterface' && directHostId;
    const answer = await this.ask({ FinalizeParameter, ...keep(isTruthy, { DirectHostId }) });
    return this.listOf<{ UniqueIdentifier: string; ResponseStatus?: string; Result?: unknown }>(
      answer,
      'FinalizeResults',
    );
  }
}
