/*
 * Asks which tours can be loaded. The interface name in the options leads to one of three
 * requests: for order management, for an addressee, or for the device; all of them end in
 * `readTours`. Preload settings matter for order management only, where `hostPreloadOptions` turns
 * them into flags and a range of days. The methods must run on a WebService, which supplies the
 * request helpers through `this`.
 */
import { moment } from '../../../core/date';
import { isTruthy, keep } from '../../../core/fields';
import { listOf } from '../../../core/oneOrMore';
import type { ComObject } from '../../data/comObject';
import type { GroupageSet } from '../../data/groupage/groupageSet';
import type { Registration } from '../../registration/registration';
import { api } from '../api';
import { hostFields } from '../hostFields';
import {
  type Checkpoints,
  hostCheckpoints,
  hostPlace,
  hostTomorrow,
  type PreloadOptions,
  sampleTours,
  type TourOptions,
} from '../tourRequest';
import type { WebService } from '../webservice';

/**
 * Maps the field names of the request to the names of the options; `hostPreloadOptions` walks
 * through the pairs. An option that is not listed here is not sent as a flag.
 */
const preloadFlags = {
  ...hostFields<PreloadOptions>(
    'ignoreEmptyProcessesForPreload',
    'includeClosed',
    'onlyPreloadDispatchedData',
  ),
  ...hostFields<PreloadOptions>('onlyPreloadFirstProcess', 'useProcessPlanningDateForPreload'),
  ...hostFields<PreloadOptions>('useTaskPlanningDateForPreload', 'useTourTransferActiveFlagForPreload'),
  ...hostFields<PreloadOptions>('useTransferActiveFlagForPreload'),
};

/** Returns the number of days for which tours are loaded. At weekends, this includes Monday. */
const countPreloadDays = (): number => ({ 6: 3, 0: 2 })[moment().day()] ?? 1;

/**
 * Periods by the names that settings use. Each begins on the first day and ends before the second one, both counted
 * from today. Null means no limit.
 */
const planningDates: Record<string, () => [first: number | null, end: number | null]> = {
  // These are functions so that the weekday is read at the time of the request, not when the
  // module loads.
  fromYesterday: () => [-1, null],
  // The end is midnight of tomorrow, so yesterday and today are both covered in full.
  todayAndYesterday: () => [-1, 1],
  today: () => [0, 1],
  // On a Saturday this gives [0, 3], which covers Saturday, Sunday and Monday; on a Sunday [0, 2];
  // on other days [0, 1], the same as `today`.
  todayOrWeekend: () => [0, countPreloadDays()],
  olderOrToday: () => [null, 1],
};

/**
 * Compares with null because 0 is a valid number that means today. `toISOString` writes UTC: where
 * local time is two hours ahead, midnight of 10 May becomes 22:00 on 9 May.
 */
const midnight = (days: number | null): string | null =>
  days === null ? null : moment().startOf('day').add(days, 'days').toISOString();

function hostPlanningDates({ planningDate = '' }: PreloadOptions) {
  // A missing or unknown name gives no limits, so neither date is sent.
  const [first, end] = planningDates[planningDate]?.() ?? [null, null];
  // On 10 May, `today` gives the start of 10 May as minimum and the start of 11 May as maximum.
  // With `olderOrToday`, the minimum is null and left out.
  return keep(isTruthy, { PlanningDateMax: midnight(end), PlanningDateMin: midnight(first) });
}

/** Returns the part of a request that selects tours and their days. */
export function hostPreloadOptions(options: PreloadOptions) {
  const flags: Record<string, unknown> = {};
  // Flags are sent even if the option is missing, then as false; the dates, by contrast, are left
  // out.
  for (const [name, option] of Object.entries(preloadFlags)) flags[name] = options[option] ?? false;
  return { ...flags, ...hostPlanningDates(options) };
}

type Registered = Pick<Registration, 'getDeviceId' | 'getRegistration'>;

/**
 * Operations that return the tours that a driver may load. Stops are requested later, when the driver has chosen a
 * tour.
 */
export const tourPreload = {
  getAvailableProcessesForPreloading(
    registration: Registered,
    checkpoints?: Checkpoints,
    options?: TourOptions | null,
    comObjs?: readonly ComObject[] | null,
  ): Promise<GroupageSet> {
    const given = options ?? {};
    const { interface: name = '' } = given;
    // Leaves before the other request is built. `comObjs` is used on this path only.
    if (name === 'OrderManagementProcessing')
      return this.getAvailableProcessesForPreloadingOrderManagement(
        registration,
        checkpoints,
        options,
        comObjs,
      );
    // Selects both the addressee or device field and the operation below, so the two always match.
    const isForAddressee = name === 'DirectHostInterface' || name === 'ProcessingInterface';
    const Reqdata = {
      ...(isForAddressee
        ? { ComObj: this.hostRequestedAddressee(given, registration.getRegistration()) }
        : { DeviceId: registration.getDeviceId() }),
      ...hostCheckpoints(checkpoints),
      ...hostPlace(given),
      ...hostTomorrow(given.planningDate),
    };
    const operation = isForAddressee
      ? this.groupageWs.getProcessingServiceInterface(name).GetAvailableProcessesForComObj
      : api.OrderData.GetAvailableProcessesForPreloading;
    // Without a device id, training mode returns no tours. Real requests go out either way.
    return this.readTours(operation, Reqdata, registration.getDeviceId() ? sampleTours : undefined);
  },

  getAvailableProcessesForPreloadingOrderManagement(
    registration: Registered,
    checkpoints?: Checkpoints,
    options?: TourOptions | null,
    comObjs?: readonly ComObject[] | null,
  ): Promise<GroupageSet> {
    // Missing checkpoints and addressees become empty lists. The device id is not part of this
    // request; `registration` only decides about the sample.
    const LogOnParameter = {
      Active: false,
      AddInfo: '',
      Checkpoints: listOf(checkpoints ?? []),
      ComObjs: (comObjs ?? []).map((comObj) => this._genWebServiceComObject(comObj, true)),
      ...hostPreloadOptions(options?.preloadOptions ?? {}),
    };
    return this.readTours(
      api.OrderManagementProcessing.GetAvailableProcessesForPreload,
      { LogOnParameter },
      registration.getDeviceId() ? sampleTours : undefined,
    );
  },
} satisfies ThisType<WebService>;
