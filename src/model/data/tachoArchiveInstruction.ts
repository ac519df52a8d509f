import type { DateTime } from '../../core/date';
import type { Signer } from './signer';
import { archiveTime, TachoArchiveEntry } from './tachoArchiveRecord';

/** An instruction to the driver, with what became of it. */
export class TachoArchiveInstruction extends TachoArchiveEntry {
  violationHashes: string[] = [];
  /** Set on the device: empty, then "RECEIVED", "READ" or "PROCESSED". */
  status = '';
  /** The driver's, for "PROCESSED". */
  signature: Signer = { signerName: '', signerType: 'EMPLOYEE', signatureData: '' };
  @archiveTime() timestamp!: DateTime;
  @archiveTime() processedTimestamp!: DateTime;
  @archiveTime() readTimestamp!: DateTime;
  @archiveTime() receivedTimestamp!: DateTime;
  @archiveTime() sendTimestamp!: DateTime;
}
