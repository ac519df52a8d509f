import { moment } from '../../core/date';

/** The name under which open checks are stored. Their photos have names that begin with it. */
export const UNFINISHED_CHECK = 'unfinishedVehicleCheck';
/** Which vehicle and trailer the driver has entered in place of the registered ones. It goes with the end of his check. */
export const ENTERED_VEHICLES = `${UNFINISHED_CHECK}.entered`;

/** Who comes back later has another departure before him. */
const LONGEST_PAUSE_IN_HOURS = 12;

/** What the back-end has told of the earlier damages of a vehicle. */
interface KnownReport {
  number: string;
  /** Names of the damages. Those that are not among the statuses any more the driver has taken back. */
  defects: string[];
  /** It was told to an earlier check: by now there may be another report. */
  isOutdated?: boolean;
}

/** What was recorded for a vehicle whose check is not signed yet. */
export interface UnfinishedVehicle<Element = object> {
  /** The number of the driver who was registered; empty when none was. */
  driver: string;
  /** The name of the user who was registered; missing in what former versions have stored. */
  user?: string;
  /** Of the last change. */
  time: string;
  number: string;
  /** With the same number when its damages are among the statuses. */
  report?: KnownReport;
  /** The driver has entered it last: the next vehicle may be the same one, with its number put right. */
  isLast?: boolean;
  element: Element;
}

/** The clock of the device may have been set back meanwhile. */
export const isPast = ({ time }: Pick<UnfinishedVehicle, 'time'>): boolean =>
  Math.abs(moment().diff(time, 'hours', true)) >= LONGEST_PAUSE_IN_HOURS;

/**
 * The vehicles whose checks can still go on.
 *
 * @param photos by their names, which stand in the text in their place
 */
export function readUnfinished(
  text: string | undefined,
  photos = new Map<string, string>(),
): UnfinishedVehicle[] {
  if (!text) return [];
  try {
    const { vehicles }: { vehicles: UnfinishedVehicle[] } = JSON.parse(
      text,
      (_, value) => photos.get(value) ?? value,
    );
    for (const { report } of vehicles) if (report) report.isOutdated = true;
    return vehicles.filter((vehicle) => !isPast(vehicle));
  } catch {
    return [];
  }
}
