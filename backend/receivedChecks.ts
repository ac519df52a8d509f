/*
 * Turns each reported check into a JSON file in one folder and a log line that sums it up.
 * `savePictures` runs first because its result supplies the text of the file, and the line is
 * logged last, so a failed write is not announced.
 */
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { VehicleCheck } from './damageReport';
import { savePictures, toFileName } from './pictures';

/** The values of the one status that says that all is in order. */
const IN_ORDER = ['OK', 'KB'];

function describeDefects({ AddInfo }: VehicleCheck): string {
  const { VehicleList = [], LoadingUnitList = [], ItemList = [] } = AddInfo ?? {};
  const checked = [...VehicleList, ...LoadingUnitList, ...ItemList];
  const statuses = checked.flatMap(({ StatusList = [] }) => StatusList);
  // An entry without a `Value` counts as a defect, because the empty string is not in `IN_ORDER`.
  // The result reads "no defects", "1 defect" or "2 defects".
  const count = statuses.filter(({ Value = '' }) => !IN_ORDER.includes(Value)).length;
  return `${count || 'no'} defect${count === 1 ? '' : 's'}`;
}

/** Keeps each check as a file that people can read, with its pictures beside it. */
export class ReceivedChecks {
  private count = 0;

  constructor(
    private readonly folder: string,
    private readonly log: (line: string) => void,
  ) {
    log(`What drivers report goes to ${folder}`);
  }

  async keep(check: VehicleCheck): Promise<void> {
    const device = check.AddInfo?.ItemList?.[0];
    const plate = check.AddInfo?.VehicleList?.[0]?.RegistrationNo ?? '';
    const subject = device ? `device ${device.No}` : plate;
    const time = new Date().toISOString().slice(0, 19);
    // The counter keeps names distinct for checks within the same second.
    const name = toFileName(`${time}_${++this.count}_${subject || 'check'}`);
    const { text } = await savePictures(check, this.folder, name);
    await writeFile(join(this.folder, `${name}.json`), text);
    this.log(
      `${device ? 'Check' : 'Vehicle check'} of ${subject || 'an unknown vehicle'}: ${check.Value}, ${describeDefects(check)} (${name}.json)`,
    );
  }
}
