/*
 * Converts appointments into records whose item is either a single point in time or a list of
 * periods. The chosen form also determines the class name in $type.
 */
import { isTruthy, keep } from '../../../core/fields';
import type { HostRecord } from '../../../core/objectSerializer';
import type { Appointment } from '../../data/status/jobStatus';

/**
 * Returns the member `$type`, which contains the name of an item's class at the back-end. It has to be the item's first
 * member.
 */
const itemType = (name: string) => ({
  $type: `MOX.ZEL3.Server.EnhancedXmlInterface.Schema.${name}, MOX.ZEL3.Server.EnhancedXmlInterface`,
});

/**
 * A dateTime takes precedence, so periods of the same appointment are then ignored. With neither,
 * the result is null and hostAppointments omits Item.
 */
function hostItem({ dateTime, recType, text, period }: Appointment): HostRecord | null {
  if (dateTime)
    return {
      ...itemType('AppointmentSimpleType'),
      ...keep(isTruthy, { RecType: recType }),
      DateTime: dateTime.toISOString(),
      ...keep(isTruthy, { Text: text }),
    };
  if (!period?.length) return null;
  // The spread of itemType has to stay first, since it determines the order of the members.
  return {
    ...itemType('AppointmentPeriodListType'),
    AppointmentPeriodElement: period.map(({ dateTime1, dateTime2, text }) =>
      keep(isTruthy, {
        DateTime1: dateTime1?.toISOString(),
        DateTime2: dateTime2?.toISOString(),
        Text: text,
      }),
    ),
  };
}

export const hostAppointments = (appointments?: readonly Appointment[] | null): HostRecord[] =>
  (appointments ?? []).map((appointment) => ({
    Category: appointment.category,
    Checkpoint: appointment.checkpoint,
    ...keep(isTruthy, { Item: hostItem(appointment) }),
  }));
