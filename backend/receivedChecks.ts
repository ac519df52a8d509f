import { mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { VehicleCheck } from './damageReport';

/** Where photos and signatures have their picture, and where its format. */
const pictureMembers = [
  ['Content', 'FileType'],
  ['Data', 'Type'],
];

/** What comes from outside does not choose where a file goes. */
const toFileName = (text: string): string => text.replace(/[^\w.-]+/g, '_');

/** The values of the one status that says that all is in order. */
const IN_ORDER = ['OK', 'KB'];

function describeDefects({ AddInfo }: VehicleCheck): string {
  const checked = [...(AddInfo?.VehicleList ?? []), ...(AddInfo?.LoadingUnitList ?? [])];
  const statuses = checked.flatMap(({ StatusList = [] }) => StatusList);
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
    log(`Received checks go to ${folder}`);
  }

  async keep(check: VehicleCheck): Promise<void> {
    const plate = check.AddInfo?.VehicleList?.[0]?.RegistrationNo ?? '';
    const time = new Date().toISOString().slice(0, 19);
    const name = toFileName(`${time}_${++this.count}_${plate || 'check'}`);
    const pictures: Promise<void>[] = [];
    const toFiles = (_key: string, value: Record<string, string> | null) => {
      const [content, type] =
        pictureMembers.find(([member, format]) => value?.[member] && value[format]) ?? [];
      if (!value || !content) return value;
      const file = toFileName(`${name}_${pictures.length + 1}.${value[type].toLowerCase()}`);
      pictures.push(writeFile(join(this.folder, file), value[content], 'base64'));
      return { ...value, [content]: file };
    };
    await mkdir(this.folder, { recursive: true });
    const text = JSON.stringify(check, toFiles, 2);
    await Promise.all([...pictures, writeFile(join(this.folder, `${name}.json`), text)]);
    this.log(
      `Vehicle check of ${plate || 'an unknown vehicle'}: ${check.Value}, ${describeDefects(check)} (${name}.json)`,
    );
  }
}
