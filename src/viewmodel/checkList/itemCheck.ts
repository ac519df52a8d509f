import { toJSON } from 'knockout';
import { moment } from '../../core/date';
import { fromJSONObject, parseOr } from '../../core/json';
import { CheckListResult } from '../../model/data/checkListResult';
import { CheckListStatus } from '../../model/data/checkListStatus';
import type { CheckListVm } from '../checkListVm';

const LAST_CHECK = 'lastItemCheck';

interface StoredCheck {
  settingsHash?: string;
}

/** The next check of a device goes on from the last one. */
export const itemCheck = {
  /** Keeps the check, with what tells whether the catalogue still fits it. */
  saveItemCheck(): Promise<void> {
    const { settingsHash } = this;
    return this.model.savePersistantData(LAST_CHECK, toJSON({ ...this.data(), settingsHash }));
  },

  /** Marks what was marked in the last check, unless the catalogue has another list by now. */
  async getLastItemCheck(): Promise<boolean> {
    const text = await this.model.loadPersistantData(LAST_CHECK);
    const stored = parseOr<StoredCheck | undefined>(text, undefined);
    if (!stored) return false;
    const { settingsHash } = this;
    if (settingsHash && stored.settingsHash !== settingsHash) {
      await this.model.deletePersistantData(LAST_CHECK);
      return false;
    }
    this.restoreItemCheck(stored);
    return true;
  },

  restoreItemCheck(stored: object): void {
    for (const { status } of fromJSONObject(stored, CheckListResult).elementList())
      for (const { value, flags, master, reasonCode } of status()) {
        // What only says that all is in order is added anew when the check is saved.
        if (!master['.status']) continue;
        const restored = new CheckListStatus(moment(), value, '', master);
        Object.assign(restored, { flags, reasonCode });
        restored.calcEditState();
        this._record(restored);
      }
  },
} satisfies ThisType<CheckListVm>;
