import { moment } from '../../core/date';

/** The name under which unfinished checks are stored. Their photos have names that begin with it. */
export const UNFINISHED_CHECK = 'unfinishedVehicleCheck';
/**
 * The name of a stored text. It contains the vehicle and trailer that the driver has entered instead of the registered
 * ones, and is deleted at the end of the check.
 */
export const ENTERED_VEHICLES = `${UNFINISHED_CHECK}.entered`;

/** An interrupted check can be continued for this long. After that, the driver is about to start another trip. */
const LONGEST_PAUSE_IN_HOURS = 12;

/** The back-end's report of the earlier damages of a vehicle. */
interface KnownReport {
  number: string;
  /** Names of the reported damages. If a damage is missing among the statuses, the driver has removed it. */
  defects: string[];
  /** Whether the report was fetched before the check was interrupted. By now, the back-end may have a newer report. */
  isOutdated?: boolean;
}

/** The data that were recorded for a vehicle whose check is not signed yet. */
export interface UnfinishedVehicle<Element = object> {
  /** Number of the registered driver; empty if there was none. */
  driver: string;
  /** Name of the registered user; missing if a former version of the app has stored the data. */
  user?: string;
  /** Time of the last change. */
  time: string;
  number: string;
  /** The last report. If it has the number of this vehicle, the statuses include the reported damages. */
  report?: KnownReport;
  /**
   * Whether the driver has entered this vehicle last. The next number that they enter may only be a correction of this
   * one.
   */
  isLast?: boolean;
  /**
   * Whether only the user who has found the defects may continue with them. Set if a check with these defects was
   * cancelled by somebody who may be another person.
   */
  isOnlyForFinder?: boolean;
  element: Element;
}

/**
 * Whether the last change is too old to continue the check. Also true if its time is far in the future, because the
 * clock may have been set back.
 */
export const isExpired = ({ time }: Pick<UnfinishedVehicle, 'time'>): boolean =>
  Math.abs(moment().diff(time, 'hours', true)) >= LONGEST_PAUSE_IN_HOURS;

/**
 * Returns the vehicles whose checks can still be continued.
 *
 * @param photos the photos by their names. The text only contains the names.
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
    return vehicles.filter((vehicle) => !isExpired(vehicle));
  } catch {
    return [];
  }
}
