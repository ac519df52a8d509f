import { appendFile } from 'node:fs/promises';
import { join } from 'node:path';
import { savePictures, toFileName } from './pictures';
import type { ReportedStatus } from './reports';

/** Writes the reports about each tour and day into a readable file, with their pictures next to it. */
export class TourFileWriter {
  private count = 0;

  constructor(
    private readonly folder: string,
    private readonly log: (line: string) => void,
  ) {}

  /** @param record contains the pictures */
  async write({ tour, name, value, time, remark, signer }: ReportedStatus, record: object): Promise<void> {
    const date = new Date(time);
    const file = toFileName(`${date.toLocaleDateString('sv')}_tour_${tour}`);
    const clock = date.toTimeString().slice(0, 8);
    const { files } = await savePictures(record, this.folder, `${file}_${clock}_${++this.count}`);
    // The remark is written as JSON, because it can have several lines.
    const details = [remark && JSON.stringify(remark), signer && `signed by ${signer}`].filter(Boolean);
    const line = [`${clock} ${name}: ${value}`, ...details, ...files].join(', ');
    await appendFile(join(this.folder, `${file}.txt`), `${line}\n`);
    this.log(`Tour ${tour}, ${line}`);
  }
}
