/** What the reads of tours have in common. */

import { moment } from '../../core/date';
import { isSet, keep } from '../../core/fields';
import { listOf, type OneOrMore } from '../../core/oneOrMore';
import type { MdTrainingData } from '../../masterData/mdTrainingData';
import type { ComObject } from '../data/comObject';
import type { HostGroupage } from './groupageWs';
import type { ProcessingOptions } from './processingOptions';
import { getBitMaskFromArray } from './serverDefines';

/** How tours are asked for; mostly a block of the settings. */
export interface TourOptions extends Pick<ProcessingOptions, 'interface' | 'directHostId'> {
  /** The addressee to ask for, before `comObj` and that of the registration. */
  requestComObj?: ComObject | null;
  comObj?: ComObject | null;
  measuringPoint?: string;
  /** Asks for what is planned for tomorrow. */
  planningDate?: boolean;
  /** Names of states. */
  bitMaskForPreload?: readonly string[];
  useProcessTransferActiveFlag?: boolean;
  relevantCheckpoints?: OneOrMore<string>;
  searchFilter?: {
    /** "none": whoever the addressee is. */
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

/** Of the states that are named, no one may be set. */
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

/** Only a flag that is off is told. */
export const hostTransferFlags = (
  isTourTransfer: boolean,
  { useProcessTransferActiveFlag }: TourOptions,
) => ({
  ...(isTourTransfer && { UseProcessTourTransferActiveFlag: true }),
  ...(useProcessTransferActiveFlag === false && { UseProcessTransferActiveFlag: false }),
});

export const hostPlace = ({ measuringPoint, directHostId }: TourOptions) =>
  keep(isSet, { SearchString: measuringPoint, DirectHostId: directHostId });

/** Where to search. */
export const relevantCheckpoints = (
  { relevantCheckpoints: configured }: TourOptions,
  checkpoint?: string | null,
): readonly string[] => listOf(configured || checkpoint || []);

/** Takes the recorded answer that stands for that of the back-end in training mode. */
export type Sample = (training: MdTrainingData) => { data?: { Response?: TourAnswer } } | null;

export interface TourAnswer {
  GroupageService?: HostGroupage | null;
  /** Some reads give a list of tours alone. */
  ProcessList?: HostGroupage['ProcessElementList'];
}

export const sampleTours: Sample = (training) => training.getData();

/** @param level as the back-end names it */
export const sampleSearch = (level: string, labels: readonly string[]): Sample =>
  level === 'PROCESS'
    ? sampleTours
    : (training) => {
        const sample: ReturnType<Sample> = training.getSortingData();
        const units = sample?.data?.Response?.GroupageService?.UnitElementList ?? [];
        const isFound = units.some(({ Status }) => labels.includes(Status?.AddInfoHost?.RefIdLabel ?? ''));
        return isFound ? sample : null;
      };
