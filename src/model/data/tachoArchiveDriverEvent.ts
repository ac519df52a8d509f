import type { DateTime } from '../../core/date';
import { archiveTime, TachoArchiveEntry } from './tachoArchiveRecord';

/** An event that the driver has reported. It has no hash until the back-end gives it one. */
export class TachoArchiveDriverEvent extends TachoArchiveEntry {
  shortDescription = '';
  description = '';
  text = '';
  vehicleRegistrationNumber = '';
  driverNo = '';
  driverCardNumber = '';
  @archiveTime() timestamp!: DateTime;
}
