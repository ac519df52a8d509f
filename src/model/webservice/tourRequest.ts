/** Parts that requests for tours share. */

import { moment } from '../../core/date';
import { isTruthy, keep } from '../../core/fields';
import { listOf, type OneOrMore } from '../../core/oneOrMore';
import type { MdTrainingData } from '../../masterData/mdTrainingData';
import type { ComObject } from '../data/comObject';
import type { HostGroupage } from './groupageWs';
import type { ProcessingOptions } from './processingOptions';
import { getBitMaskFromArray } from './serverDefines';

/** Options of a request for tours. Usually, a block of the settings is passed. */
export interface TourOptions extends Pick<ProcessingOptions, 'interface' | 'directHostId'> {
  /**
   * The addressee whose tours are requested. If it is missing, `comObj` is used. If both are missing, the addressee of
   * the registration is used.
   */
  requestComObj?: ComObject | null;
  comObj?: ComObject | null;
  measuringPoint?: string;
  /** Requests the tours of tomorrow. */
  planningDate?: boolean;
  /** Names in `GROUPAGE_STATE`. */
  bitMaskForPreload?: readonly string[];
  useProcessTransferActiveFlag?: boolean;
  relevantCheckpoints?: OneOrMore<string>;
  searchFilter?: {
    /** "none": the search is not limited to an addressee. */
    comObj?: string;
    bitMask?: readonly string[];
    valueTypes?: OneOrMore<string>;
  };
  outputFilter?: { level?: string; bitMask?: readonly string[]; ignoreOutputFilterForSearchData?: boolean };
  searchComObj?: ComObject | null;
  storageComObj?: ComObject | null;
  preloadOptions?: PreloadOptions;
}

export interface PreloadOptions {
  /** A span of days, such as "todayAndYesterday". */
  planningDate?: string;
  ignoreEmptyProcessesForPreload?: boolean;
  includeClosed?: boolean;
  onlyPreloadDispatchedData?: boolean;
  onlyPreloadFirstProcess?: boolean;
  useProcessPlanningDateForPreload?: boolean;
  useTaskPlanningDateForPreload?: boolean;
  useTourTransferActiveFlagForPreload?: boolean;
  useTransferActiveFlagForPreload?: boolean;
}

export type Checkpoints = OneOrMore<string> | null;

export const isOrderData = ({ interface: name }: TourOptions): boolean => !name || name === 'OrderData';

/** Returns a filter for tasks that have none of the named states. */
export const hostStateFilter = (states?: readonly string[]) => ({
  BitOperator: 'BIT_AND',
  Operator: 'EQUALS_OR_ASSIGN',
  Bitmask: getBitMaskFromArray(states) ?? 0,
  Value: 0,
});

export const hostTomorrow = (isWanted?: boolean) =>
  isWanted ? { PlanningDate: moment().add(1, 'day').format('YYYY-MM-DD') } : {};

export const hostCheckpoints = (checkpoints?: Checkpoints) =>
  checkpoints?.length ? { IncludedCheckpoints: listOf(checkpoints) } : {};

/** Returns the flags about the transfer of tours. `useProcessTransferActiveFlag` is only sent if it is false. */
export const hostTransferFlags = (
  isTourTransfer: boolean,
  { useProcessTransferActiveFlag }: TourOptions,
) => ({
  ...(isTourTransfer && { UseProcessTourTransferActiveFlag: true }),
  ...(useProcessTransferActiveFlag === false && { UseProcessTransferActiveFlag: false }),
});

export const hostPlace = ({ measuringPoint, directHostId }: TourOptions) =>
  keep(isTruthy, { SearchString: measuringPoint, DirectHostId: directHostId });

/** Returns the checkpoints at which to search. */
export const relevantCheckpoints = (
  { relevantCheckpoints: configured }: TourOptions,
  checkpoint?: string | null,
): readonly string[] => listOf(configured || checkpoint || []);

/** Returns the recorded answer that replaces the back-end's answer in training mode. */
export type Sample = (training: MdTrainingData) => { data?: { Response?: TourAnswer } } | null;

export interface TourAnswer {
  GroupageService?: HostGroupage | null;
  /** The tours, if the operation returns only a list of them. */
  ProcessList?: HostGroupage['ProcessElementList'];
}

export const sampleTours: Sample = (training) => training.getData();

/**
 * Returns the sample for a search in training mode. A search for tours always finds one, any other search only if a
 * package of the sample has one of the labels.
 *
 * @param level the back-end's name for the level, such as "PROCESS"
 */
export const sampleSearch = (level: string, labels: readonly string[]): Sample =>
  level === 'PROCESS'
    ? sampleTours
    : (training) => {
        const sample: ReturnType<Sample> = training.getSortingData();
        const units = sample?.data?.Response?.GroupageService?.UnitElementList ?? [];
        const isFound = units.some(({ Status }) => labels.includes(Status?.AddInfoHost?.RefIdLabel ?? ''));
        return isFound ? sample : null;
      };
