import type { DateTime } from '../../core/date';
import { archiveTime, TachoArchiveEntry } from './tachoArchiveRecord';

/** A driving-time violation. */
export class TachoArchiveViolation extends TachoArchiveEntry {
  /** Issued for it. */
  instructionHashes: string[] = [];
  text = '';
  description = '';
  shortDescription = '';
  lawText = '';
  fineDriver = 0;
  fineEntrepreneur = 0;
  @archiveTime() timestamp!: DateTime;
  @archiveTime() beginTime!: DateTime;
  @archiveTime() endTime!: DateTime;
}
