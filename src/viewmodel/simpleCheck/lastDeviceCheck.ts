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

/** Stores the last check of the device, because the next check begins with the same marks. */
export const lastDeviceCheck = {
  /** Stores the check, and a digest that shows whether its check list has changed. */
  saveItemCheck(): Promise<void> {
    const { settingsHash } = this;
    return this.model.savePersistantData(LAST_CHECK, toJSON({ ...this.data(), settingsHash }));
  },

  /** Restores the last check, unless its check list has changed. Returns whether a check was restored. */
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
        // A status without an item means that the check has found nothing. It is not restored, because saving the check
        // adds it again.
        if (!master['.status']) continue;
        const restored = new CheckListStatus(moment(), value, '', master);
        Object.assign(restored, { flags, reasonCode });
        restored.calcEditState();
        this._record(restored);
      }
  },
} satisfies ThisType<CheckListVm>;
