import type { DateTime } from '../../core/date';
import { archiveTime, TachoArchiveEntry } from './tachoArchiveRecord';

/** An event that the driver reported. One made on the device has no hash. */
export class TachoArchiveDriverEvent extends TachoArchiveEntry {
  shortDescription = '';
  description = '';
  text = '';
  vehicleRegistrationNumber = '';
  driverNo = '';
  driverCardNumber = '';
  @archiveTime() timestamp!: DateTime;
}
