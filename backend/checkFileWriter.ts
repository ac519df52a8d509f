/*
 * Turns a check that a driver has sent into a JSON file, with its pictures as separate files, and
 * logs a one-line summary. The time, a running number and the checked object form the name that
 * all these files share.
 */
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { isDefect, type VehicleCheck } from './damageReport';
import { savePictures, toFileName } from './pictures';

function describeDefects({ AddInfo }: VehicleCheck): string {
  const { VehicleList = [], LoadingUnitList = [], ItemList = [] } = AddInfo ?? {};
  const checked = [...VehicleList, ...LoadingUnitList, ...ItemList];
  // A status without a Value counts as a defect too, since `isDefect` only excludes the values for
  // "in order".
  const count = checked.flatMap(({ StatusList = [] }) => StatusList).filter(isDefect).length;
  return `${count || 'no'} defect${count === 1 ? '' : 's'}`;
}

/** Writes each check into a readable file, with its pictures next to it. */
export class CheckFileWriter {
  /**
   * Keeps names apart when two checks of the same vehicle arrive within one second.
   */
  private count = 0;

  constructor(
    private readonly folder: string,
    private readonly log: (line: string) => void,
  ) {
    log(`What drivers report goes to ${folder}`);
  }

  async write(check: VehicleCheck): Promise<void> {
    // A checked device takes precedence over a vehicle, and only the first of each names the file.
    const device = check.AddInfo?.ItemList?.[0];
    const plate = check.AddInfo?.VehicleList?.[0]?.RegistrationNo ?? '';
    const subject = device ? `device ${device.No}` : plate;
    const time = new Date().toISOString().slice(0, 19);
    const name = toFileName(`${time}_${++this.count}_${subject || 'check'}`);
    // The pictures come first, because this call also returns the text to write, in which file
    // names replace their contents.
    const { text } = await savePictures(check, this.folder, name);
    await writeFile(join(this.folder, `${name}.json`), text);
    this.log(
      `${device ? 'Check' : 'Vehicle check'} of ${subject || 'an unknown vehicle'}: ${check.Value}, ${describeDefects(check)} (${name}.json)`,
    );
  }
}
