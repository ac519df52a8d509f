/*
 * A recording with a type of its own and no added members.
 */
import { TachoArchiveRecording } from './tachoArchiveRecord';

export class TachoArchiveFault extends TachoArchiveRecording {}
