import type { DateTime } from '../../core/date';
import { archiveTime, TachoArchiveEntry } from './tachoArchiveRecord';

/** A driving-time violation. */
export class TachoArchiveViolation extends TachoArchiveEntry {
  /** Hashes of the instructions that were issued because of the violation. */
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
