import { moment } from '../../core/date';
import type { Image } from '../data/image';
import { TachoArchiveDriverEvent } from '../data/tachoArchiveDriverEvent';
import type { TachoArchiveInstruction } from '../data/tachoArchiveInstruction';
import { TachoArchiveLog } from '../data/tachoArchiveLog';
import type { Registration, RegistrationModel } from './registration';

type Entry = TachoArchiveLog[keyof TachoArchiveLog][number];
/** A kind of event that the driver can choose. The kinds come from the master data. */
export interface DriverEventEntry {
  Type: string;
  Description: string;
  ShortDescription: string;
  Text: string;
}

type Lists = Record<string, Entry[] | undefined>;

/**
 * Compares entries by hash. Events that the driver has reported have no hash until the back-end returns them, so these
 * events are compared by type and time.
 */
function isSameEntry(stored: Entry, entry: Entry): boolean {
  if (stored.hash || !(stored instanceof TachoArchiveDriverEvent)) return stored.hash === entry.hash;
  const { type, timestamp } = entry as TachoArchiveDriverEvent;
  return stored.type === type && stored.timestamp.isSame(timestamp);
}

/**
 * Returns a text by which entries can be compared. It is made of clones, because a time that was never set is missing
 * in a new entry, but an invalid date in clones and in stored entries.
 */
const toText = (entries: Entry[]): string => JSON.stringify(entries.map((entry) => entry.clone()));

/** The statuses of an instruction, in their order. */
const statuses = ['', 'RECEIVED', 'READ', 'PROCESSED'];
const instructionTimes = ['receivedTimestamp', 'readTimestamp', 'processedTimestamp'] as const;

/** The device's copy of the driver's tachograph data at the back-end. */
export const storedTachoArchive = {
  /**
   * Adds entries, or replaces those that are stored already. Without a log, all stored entries are deleted.
   *
   * @param isComplete stored entries that are missing in the log are deleted
   */
  async saveTachoArchiveLogData(log?: Partial<TachoArchiveLog> | null, isComplete = !log): Promise<void> {
    const { driver } = this.record;
    this.keepInstructionMarks(log?.instructionList);
    if (isComplete || !driver.tachoArchiveLog) driver.tachoArchiveLog = new TachoArchiveLog();
    const given: Lists = { ...log };
    const lists: Lists = { ...driver.tachoArchiveLog };
    let isChanged = isComplete;
    for (const [name, stored = []] of Object.entries(lists)) {
      const entries = given[name];
      if (!entries || toText(entries) === toText(stored)) continue;
      isChanged = true;
      for (const entry of entries) {
        const index = stored.findIndex((former) => isSameEntry(former, entry));
        stored[index < 0 ? stored.length : index] = entry.clone();
      }
    }
    if (!isChanged) return;
    await this.repository.updateMdDriverData(driver);
    this._signalTachoArchiveLogChange();
  },

  /**
   * Copies what the driver has read and signed from the stored instructions to the new ones, because the back-end may
   * not know it yet.
   */
  keepInstructionMarks(instructions: readonly TachoArchiveInstruction[] = []): void {
    for (const instruction of instructions) {
      const stored = this.getTachoArchiveLogInstructions().find(({ hash }) => hash === instruction.hash);
      if (!stored) continue;
      for (const name of instructionTimes)
        if (!instruction[name].isValid() && stored[name].isValid()) instruction[name] = stored[name];
      if (statuses.indexOf(instruction.status) < statuses.indexOf(stored.status))
        instruction.status = stored.status;
      if (!instruction.signature.signatureData) instruction.signature = { ...stored.signature };
    }
  },

  /** Reports an event of the driver, and adds it to the archive at once. The back-end gives it a hash later. */
  async sendInsertDriverEvent(
    { Type, Description, ShortDescription, Text }: DriverEventEntry,
    comment: string,
    images?: readonly Image[] | null,
  ): Promise<void> {
    const event = Object.assign(new TachoArchiveDriverEvent(), {
      type: Type,
      description: Description,
      shortDescription: ShortDescription,
      text: Text,
      timestamp: moment(),
      driverNo: this.getDriverId(),
      driverCardNumber: this.getDriverCardNo(),
      vehicleRegistrationNumber: this.getVehicleRegNo(),
    });
    await this.model.sendDriverEvent(event, comment, images);
    await this.saveTachoArchiveLogData({ driverEventList: [event] });
  },

  markInstructionAsRead(instruction: TachoArchiveInstruction): Promise<void> {
    return this._markInstruction(instruction, 'READ', 'readTimestamp');
  },

  /** Called when the driver has signed the instruction. */
  markInstructionAsProcessed(instruction: TachoArchiveInstruction): Promise<void> {
    const { signatureData } = instruction.signature;
    return this._markInstruction(instruction, 'PROCESSED', 'processedTimestamp', signatureData);
  },

  async _markInstruction(
    instruction: TachoArchiveInstruction,
    status: string,
    timeName: 'readTimestamp' | 'processedTimestamp',
    signature?: string,
  ): Promise<void> {
    const time = moment();
    Object.assign(instruction, { status, [timeName]: time });
    await this.model.sendSetInstructionStatus([instruction.hash], status, time, signature);
    await this.saveTachoArchiveLogData({ instructionList: [instruction] });
  },

  sendInsertComment(...comment: Parameters<RegistrationModel['sendInsertComment']>): Promise<void> {
    return this.model.sendInsertComment(...comment);
  },
} satisfies ThisType<Registration>;
