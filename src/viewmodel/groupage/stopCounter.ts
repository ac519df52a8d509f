import type { GroupageVm } from '../groupageVm';

const KEY = 'lastTraRefIdLabelNo';
const COUNT = 1000;

let counting: Promise<unknown> = Promise.resolve();

/** Runs one call after the other, so that two modules never get the same number. */
function inTurn<Result>(count: () => Promise<Result>): Promise<Result> {
  const result = counting.then(count);
  counting = result.catch(() => undefined);
  return result;
}

/** Numbers for the labels of new stops, from 0 to 999. Then they begin again. */
export const stopCounter = {
  getIncrTraIdCounter(): Promise<string> {
    return inTurn(async () => {
      const current = Number(await this.model.loadPersistantData(KEY)) || 0;
      await this.model.savePersistantData(KEY, String((current + 1) % COUNT));
      return String(current);
    });
  },

  resetTraIdCounter(): Promise<void> {
    return inTurn(() => this.model.savePersistantData(KEY, '0'));
  },
} satisfies ThisType<GroupageVm>;
