import { appendFile } from 'node:fs/promises';
import { join } from 'node:path';
import { savePictures, toFileName } from './pictures';
import type { ReportedStatus } from './reports';

/** Keeps the day of each tour as a file that people can read, with its pictures beside it. */
export class ReceivedTours {
  private count = 0;

  constructor(
    private readonly folder: string,
    private readonly log: (line: string) => void,
  ) {}

  /** @param record holds the pictures */
  async tell({ tour, name, value, time, remark, signer }: ReportedStatus, record: object): Promise<void> {
    const date = new Date(time);
    const file = toFileName(`${date.toLocaleDateString('sv')}_tour_${tour}`);
    const clock = date.toTimeString().slice(0, 8);
    const { files } = await savePictures(record, this.folder, `${file}_${clock}_${++this.count}`);
    // A remark can have several lines.
    const details = [remark && JSON.stringify(remark), signer && `signed by ${signer}`].filter(Boolean);
    const line = [`${clock} ${name}: ${value}`, ...details, ...files].join(', ');
    await appendFile(join(this.folder, `${file}.txt`), `${line}\n`);
    this.log(`Tour ${tour}, ${line}`);
  }
}
