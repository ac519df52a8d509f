import { moment } from '../../core/date';
import { ignoreError } from '../../core/ignoreError';
import type { Scan } from '../../viewmodel/groupage/registrationLabels';
import type { GroupageModule } from './groupageEx';

const COUNTER = 'processCounter';
const PROCESS = '$ORVANE_PROCESS$';
const PROCESS_OUT_OF_TOUR = '$ORVANE_PROCESS_OUT_OF_TOUR$';

/** Only whole numbers have leading zeros that do not count. */
const LEADING_ZEROS = /^0+(?=\d+$)/;

const fill = (value: string | number, length: number) => String(value).padStart(length, '0');

/** Ids are made one after the other, whichever module asks: no two have the same number. */
let lastId: Promise<unknown> = Promise.resolve();

/** Ids of work that a driver begins himself. */
export const processIds = {
  async loadLastProcessCounter(): Promise<number> {
    return Number.parseInt(String((await this.model.loadPersistantData(COUNTER)) ?? ''), 10) || 0;
  },

  async saveLastProcessCounter(counter: number): Promise<void> {
    await this.model.savePersistantData(COUNTER, String(counter));
  },

  /** The number is stored before anybody gets it. */
  async _takeProcessNumber(): Promise<string> {
    const next = (await this.loadLastProcessCounter()) + 1;
    const counter = next >= 100 ? 1 : next;
    await this.saveLastProcessCounter(counter);
    return fill(counter, 2);
  },

  generateOrvaneIdFromTemplate(template?: string, label?: string, scan?: Scan): Promise<string> {
    const generating = lastId.then(async () => {
      if (!template) return '';
      const date = moment().format('DDMMYYYY');
      let id = this.generateIdFromTemplate(template, label, scan);
      const branch = fill(String(this.registration.branch() ?? '').slice(0, 3), 3);
      const device = fill(String(this.registration.deviceId() ?? '').replace(LEADING_ZEROS, ''), 6);
      if (id.includes(PROCESS)) {
        const number = await this._takeProcessNumber();
        id = id.replace(PROCESS, () => `6${branch}${device}${date}${number}`);
      }
      if (id.includes(PROCESS_OUT_OF_TOUR)) {
        const number = await this._takeProcessNumber();
        id = id.replace(PROCESS_OUT_OF_TOUR, () => `9${branch}${device}${number}`);
      }
      return id;
    });
    lastId = generating.catch(ignoreError);
    return generating;
  },
} satisfies ThisType<GroupageModule>;
