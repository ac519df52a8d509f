/*
 * A recording with one added number, zero until it is set.
 */
import { TachoArchiveRecording } from './tachoArchiveRecord';

export class TachoArchiveEvent extends TachoArchiveRecording {
  similarEventNumbers = 0;
}
