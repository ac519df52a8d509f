/*
 * Describes a signed activity with a time span, whose `timestamp` is the start of the span unless
 * it was set itself.
 */
import type { DateTime } from '../../core/date';
import { JSONProperty } from '../../core/json';
import { archiveTime, TachoArchiveEntry, TachoArchiveRecord } from './tachoArchiveRecord';

/** The person who has signed for the company. */
export class TachoArchiveSpecialActivitySigner extends TachoArchiveRecord {
  companyPosition = '';
  firstName = '';
  lastName = '';
}

export class TachoArchiveSpecialActivity extends TachoArchiveEntry {
  @JSONProperty(TachoArchiveSpecialActivitySigner) signer = new TachoArchiveSpecialActivitySigner();
  vehicleRegistrationNumber = '';
  driverCardNumber = '';
  @archiveTime() fromTime!: DateTime;
  @archiveTime() toTime!: DateTime;
  /**
   * The fallback is read anew each time, but a clone stores the result, so its `timestamp` no
   * longer follows its `fromTime`.
   */
  @archiveTime<TachoArchiveSpecialActivity>((activity) => activity.fromTime) timestamp!: DateTime;
}
