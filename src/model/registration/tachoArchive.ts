import { moment } from '../../core/date';
import type { Image } from '../data/image';
import { TachoArchiveDriverEvent } from '../data/tachoArchiveDriverEvent';
import type { TachoArchiveInstruction } from '../data/tachoArchiveInstruction';
import { TachoArchiveLog } from '../data/tachoArchiveLog';
import type { Registration, RegistrationModel } from './registration';

type Entry = TachoArchiveLog[keyof TachoArchiveLog][number];
/** An entry of the master data that the driver chooses. */
export interface DriverEventEntry {
  Type: string;
  Description: string;
  ShortDescription: string;
  Text: string;
}

type Lists = Record<string, Entry[] | undefined>;

/** The driver's own events have no hash until they come back from the back-end: type and time tell them. */
function isSameEntry(stored: Entry, entry: Entry): boolean {
  if (stored.hash || !(stored instanceof TachoArchiveDriverEvent)) return stored.hash === entry.hash;
  const { type, timestamp } = entry as TachoArchiveDriverEvent;
  return stored.type === type && stored.timestamp.isSame(timestamp);
}

/** Clones and stored entries hold times that were never set as invalid ones: only clones tell what is the same. */
const toText = (entries: Entry[]): string => JSON.stringify(entries.map((entry) => entry.clone()));

/** As an instruction goes on. */
const statuses = ['', 'RECEIVED', 'READ', 'PROCESSED'];
const instructionTimes = ['receivedTimestamp', 'readTimestamp', 'processedTimestamp'] as const;

/** What the back-end keeps of the driver's tachograph data, on the device. */
export const tachoArchive = {
  /**
   * Adds entries, or puts them in the place of their former selves. Without a log the stored one is emptied.
   *
   * @param isComplete there are no others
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

  /** What the driver has read and signed can still be on its way: these come from a back-end that does not know it. */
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

  /** What the driver reports stands in the archive at once; the back-end gives it its hash later. */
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
    await this.model.sendInsertDriverEvent(
      event.type,
      event.description,
      event.shortDescription,
      event.text,
      event.timestamp,
      event.driverNo,
      event.driverCardNumber,
      event.vehicleRegistrationNumber,
      comment,
      images,
    );
    await this.saveTachoArchiveLogData({ driverEventList: [event] });
  },

  markInstructionAsRead(instruction: TachoArchiveInstruction): Promise<void> {
    return this._markInstruction(instruction, 'READ', 'readTimestamp');
  },

  /** The driver has signed it. */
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
