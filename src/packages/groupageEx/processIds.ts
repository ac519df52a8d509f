import { moment } from '../../core/date';
import { ignoreError } from '../../core/ignoreError';
import type { Scan } from '../../viewmodel/groupage/newItemLabels';
import type { GroupageModule } from './groupageEx';

const COUNTER = 'processCounter';
const PROCESS = '$ORVANE_PROCESS$';
const PROCESS_OUT_OF_TOUR = '$ORVANE_PROCESS_OUT_OF_TOUR$';

/** Leading zeros, which are removed from whole numbers only. */
const LEADING_ZEROS = /^0+(?=\d+$)/;

const fill = (value: string | number, length: number) => String(value).padStart(length, '0');

/** Resolves when the last id is complete. The next one waits for it, so that no two get the same number. */
let lastId: Promise<unknown> = Promise.resolve();

/** Creates ids for work that drivers begin themselves. */
export const processIds = {
  async loadLastProcessCounter(): Promise<number> {
    return Number.parseInt(String((await this.model.loadPersistantData(COUNTER)) ?? ''), 10) || 0;
  },

  async saveLastProcessCounter(counter: number): Promise<void> {
    await this.model.savePersistantData(COUNTER, String(counter));
  },

  /** Stores the next number before it is returned, so that it is not used again after a restart. */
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
