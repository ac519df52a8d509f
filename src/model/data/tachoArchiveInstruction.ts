import type { DateTime } from '../../core/date';
import type { Signer } from './signer';
import { archiveTime, TachoArchiveEntry } from './tachoArchiveRecord';

/** An instruction to the driver, and whether the driver has received, read and signed it. */
export class TachoArchiveInstruction extends TachoArchiveEntry {
  violationHashes: string[] = [];
  /** Set on the device: empty, then "RECEIVED", "READ" or "PROCESSED". */
  status = '';
  /** The driver's signature, if the status is "PROCESSED". */
  signature: Signer = { signerName: '', signerType: 'EMPLOYEE', signatureData: '' };
  @archiveTime() timestamp!: DateTime;
  @archiveTime() processedTimestamp!: DateTime;
  @archiveTime() readTimestamp!: DateTime;
  @archiveTime() receivedTimestamp!: DateTime;
  @archiveTime() sendTimestamp!: DateTime;
}
