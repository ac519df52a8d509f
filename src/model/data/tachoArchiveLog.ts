/*
 * Gathers a driver's archive entries in one list per kind, each declared with the class of its
 * elements for the JSON mapping. The lists start empty, so code can loop over them before anything
 * is loaded. The log is not a `TachoArchiveRecord` itself and therefore has no `clone()`.
 */
import { JSONProperty } from '../../core/json';
import { TachoArchiveComment } from './tachoArchiveComment';
import { TachoArchiveDriverEvent } from './tachoArchiveDriverEvent';
import { TachoArchiveEvent } from './tachoArchiveEvent';
import { TachoArchiveFault } from './tachoArchiveFault';
import { TachoArchiveInstruction } from './tachoArchiveInstruction';
import { TachoArchiveOrganizerTask } from './tachoArchiveOrganizerTask';
import { TachoArchiveSpecialActivity } from './tachoArchiveSpecialActivity';
import { TachoArchiveViolation } from './tachoArchiveViolation';

/** All records of the back-end about a driver's tachograph data. */
export class TachoArchiveLog {
  @JSONProperty([TachoArchiveInstruction]) instructionList: TachoArchiveInstruction[] = [];
  /**
   * Violations point to entries of `instructionList` by hash, in `instructionHashes`, so removing
   * or rehashing an instruction breaks that link.
   */
  @JSONProperty([TachoArchiveViolation]) violationList: TachoArchiveViolation[] = [];
  @JSONProperty([TachoArchiveOrganizerTask]) organizerTaskList: TachoArchiveOrganizerTask[] = [];
  @JSONProperty([TachoArchiveSpecialActivity]) specialActivitiesList: TachoArchiveSpecialActivity[] = [];
  @JSONProperty([TachoArchiveComment]) commentList: TachoArchiveComment[] = [];
  @JSONProperty([TachoArchiveEvent]) eventList: TachoArchiveEvent[] = [];
  @JSONProperty([TachoArchiveFault]) faultList: TachoArchiveFault[] = [];
  @JSONProperty([TachoArchiveDriverEvent]) driverEventList: TachoArchiveDriverEvent[] = [];
}
