/*
 * Finds tasks and packages by label or id. Each search converts its levels, states and checkpoints
 * into the form that its service expects, then passes the request to `readTours`. The search by
 * labels hands over to the order management search when the options name that interface. Where a
 * sample exists, it is chosen by the searched values, so training mode can answer the search. The
 * methods keep no state and must run on a WebService.
 */
import type { DateTime } from '../../../core/date';
import { isTruthy, keep } from '../../../core/fields';
import { listOf, type OneOrMore } from '../../../core/oneOrMore';
import type { GroupageSet } from '../../data/groupage/groupageSet';
import { api } from '../api';
import { hostLevel } from '../requests/hostStatusDetails';
import { getBitMaskFromArray } from '../serverDefines';
import {
  hostStateFilter,
  isOrderData,
  relevantCheckpoints,
  sampleSearch,
  type TourOptions,
} from '../tourRequest';
import type { WebService } from '../webservice';

/**
 * Each mode is one bit, so modes can be combined by OR. `all` is 1 | 2 | 4 = 7; a new mode needs
 * the next free bit and a new value for `all`.
 */
const searchModes = { refIdLabel: 1, customNo: 2, masterRefIdLabel: 4, all: 7 };

export interface UnitSearch {
  /**
   * Sent as `RelevantCheckpoints`, without conversion.
   */
  checkpoints?: readonly string[];
  /** Which ids of a package are compared. */
  searchModes?: Partial<Record<keyof typeof searchModes, boolean>>;
  /** Marks the found packages as picked up without a plan. */
  adhoc?: boolean;
  /**
   * Filter for states in the form of the request. It is replaced if the options of the search name
   * states.
   */
  state?: object;
}

/**
 * Starts at 0 and adds the bit of each wanted mode: `refIdLabel` and `masterRefIdLabel` give 1 | 4
 * = 5. Modes set to false are skipped, and `all` together with others stays 7.
 */
const hostSearchMode = (wanted: NonNullable<UnitSearch['searchModes']>): number =>
  (Object.keys(searchModes) as (keyof typeof searchModes)[])
    .filter((name) => wanted[name])
    .reduce((mode, name) => mode | searchModes[name], 0);

/** Operations that find tasks by their labels or ids. */
export const tourSearches = {
  /**
   * Returns the tasks with these labels, and the tasks to which they belong.
   *
   * @param completeLevel level from which on everything is returned: with "pro", the whole tour of a found package
   * @param isAdHoc marks the packages as picked up without a plan
   */
  getGroupageServiceByRefIdLabelsAndState(
    level: string,
    completeLevel: string,
    labels: OneOrMore<string>,
    checkpoint?: string | null,
    options?: TourOptions | null,
    isAdHoc = false,
  ): Promise<GroupageSet> {
    const given = options ?? {};
    const { interface: name, directHostId, bitMaskForPreload } = given;
    // Passes the levels on unconverted, because `getGroupageService` calls `hostLevel` itself.
    if (name === 'OrderManagementProcessing')
      return this.getGroupageService(level, completeLevel, labels, checkpoint, options, isAdHoc);
    const isUsual = isOrderData(given);
    // The converted level is used for the request, for the checkpoint test below and for the
    // sample.
    const Level = hostLevel(level);
    const filter = hostStateFilter(bitMaskForPreload);
    // The usual service takes the fields of the state filter at the top level, the others take
    // them inside `State`. `Checkpoint` is left out for whole processes, although
    // `relevantCheckpoints` still receives it. `DirectHostId` goes to the direct host only, and
    // only if it has a value.
    const Reqdata = {
      Level,
      CompleteLevel: hostLevel(completeLevel),
      RefIdLabels: listOf(labels),
      RelevantCheckpoints: relevantCheckpoints(given, checkpoint),
      GetOnlyOpenElements: true,
      ...(checkpoint && Level !== 'PROCESS' && { Checkpoint: checkpoint }),
      ...(name === 'DirectHostInterface' && keep(isTruthy, { DirectHostId: directHostId })),
      ...(isUsual ? filter : { State: filter }),
    };
    const operation = isUsual
      ? api.OrderData.GetGroupageServiceByRefIdLabelsAndState
      : this.groupageWs.getServiceInterface(name).GetGroupageServiceByRefIdLabels;
    // `isAdHoc` takes effect on real answers only; `readTours` ignores it for samples.
    return this.readTours(operation, Reqdata, sampleSearch(Level, listOf(labels)), isAdHoc);
  },

  getGroupageServiceByRefId(
    level: string,
    refId: string,
    checkpoint?: string | null,
    options?: TourOptions | null,
    lastRequestTime?: DateTime | string | null,
  ): Promise<GroupageSet> {
    const { interface: name, directHostId } = options ?? {};
    const Level = hostLevel(level);
    // `Checkpoint` is set even if it has no value, while the last request time and the direct host
    // id are dropped when empty.
    const Reqdata = {
      RefId: refId,
      Checkpoint: checkpoint,
      Level,
      ...keep(isTruthy, { LastRequestTimestamp: lastRequestTime, DirectHostId: directHostId }),
    };
    const operation = this.groupageWs.getProcessingServiceInterface(name).GetGroupageServiceByRefId;
    // The sample search expects a list, so the single id is wrapped.
    return this.readTours(operation, Reqdata, sampleSearch(Level, [refId]));
  },

  /** Returns packages by their ids. If the options name states, adds a filter for them to `search`. */
  getGroupageServiceByUnitIds(
    ids: readonly string[],
    search: UnitSearch = {},
    options?: TourOptions | null,
  ): Promise<GroupageSet> {
    const { bitMaskForPreload } = options ?? {};
    // Writes into the object of the caller, where the filter stays after the call and replaces an
    // earlier `state`. Training mode skips this, as it sends no request.
    if (!this._trainingMode && getBitMaskFromArray(bitMaskForPreload))
      search.state = hostStateFilter(bitMaskForPreload);
    // Must come after the assignment above, because it reads `search.state`. An object of search
    // modes with none set to true sends 0; without the object, the field is missing.
    const Reqdata = {
      Ids: ids,
      RelevantCheckpoints: search.checkpoints,
      ...(search.searchModes && { SearchMode: hostSearchMode(search.searchModes) }),
      State: search.state,
    };
    const operation = api.GroupageServiceProcessing.GetGroupageServiceByUnitIds;
    // There is no sample for ids, so training mode finds nothing.
    return this.readTours(operation, Reqdata, undefined, search.adhoc);
  },

  /** Searches for tasks. Uses the service of the order management. */
  getGroupageService(
    level: string,
    completeLevel: string,
    values: OneOrMore<string>,
    checkpoint?: string | null,
    options?: TourOptions | null,
    isAdHoc = false,
  ): Promise<GroupageSet> {
    const given = options ?? {};
    const { searchFilter, outputFilter, searchComObj, storageComObj } = given;
    // The same checkpoints limit both what is searched and what is returned.
    const Checkpoints = relevantCheckpoints(given, checkpoint);
    // A search filter that does not mention `comObj` counts as wanting the addressee; only 'none'
    // turns it off. Without a filter or a valid addressee, `ComObj` is left out. The storage
    // addressee does not depend on this.
    const isForAddressee = searchFilter && searchFilter.comObj !== 'none' && searchComObj?.valid;
    // Each filter has its own level and states: `SearchFilter` describes what must match,
    // `OutputFilter` what comes back.
    const Reqdata = {
      OutputFilter: {
        Checkpoints,
        CompleteDataLevel: hostLevel(completeLevel),
        IgnoreOutputFilterForSearchData: outputFilter?.ignoreOutputFilterForSearchData,
        StateFilter: hostStateFilter(outputFilter?.bitMask),
      },
      SearchFilter: {
        Checkpoints,
        ...(isForAddressee && { ComObj: this._genWebServiceComObject(searchComObj, true) }),
        ...(storageComObj && { StorageComObj: this._genWebServiceComObject(storageComObj, true) }),
        Level: hostLevel(level),
        StateFilter: hostStateFilter(searchFilter?.bitMask),
        Values: listOf(values),
        ValueTypes: listOf(searchFilter?.valueTypes),
      },
      IncludeImages: true,
    };
    const sample = sampleSearch(hostLevel(outputFilter?.level ?? ''), listOf(values));
    return this.readTours(api.OrderManagementProcessing.GetGroupageService, Reqdata, sample, isAdHoc);
  },
} satisfies ThisType<WebService>;
