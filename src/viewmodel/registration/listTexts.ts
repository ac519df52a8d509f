import { type ObservableArray, unwrap } from 'knockout';
import { evaluateExpression } from '../../core/codeBinder';
import type { MasterDataEntry } from '../../masterData/mdArrayManager';
import { toText } from '../../model/registration/registrationItems';
import type { RegistrationVm } from '../registrationVm';
import type { Selected } from './selectedEntry';

/** The settings that define how the entries of the lists are shown. */
const displayRules: Record<string, string | undefined> = {
  TRAILER: 'core.registration.trailer.showMasterDataTrailerListValues',
  DRIVER: 'core.registration.driver.showMasterDataDriverListValues',
  CODRIVER: 'core.registration.coDriver.showMasterDataCoDriverListValues',
  SUBCONTRACTOR: 'core.registration.subcontractor.showMasterDataSubcontractorListValues',
  USER: 'core.registration.user.showMasterDataUserListValues',
};
const VEHICLE_RULE = 'core.registration.vehicle.showMasterDataVehicleListValues';

/** Shorter texts are ignored, because the driver is still typing. */
const SHORTEST_TEXT = 2;

/**
 * Returns the typed text in the form by which entries are searched: trimmed, in lower case, and empty if it is too
 * short. If an entry is selected, the text is only converted to lower case.
 */
export function toSearchText(typed: string | null | undefined, selected: Selected): string {
  const text = typed ?? '';
  if (selected) return text.toLowerCase();
  return text.length < SHORTEST_TEXT ? '' : text.trim().toLowerCase();
}

/** How the lists of the master data are shown and searched. */
export const listTexts = {
  /**
   * Returns the rule by which a list shows its entries: a function that returns the text of an entry, or the name of
   * the member with the text. Throws if the setting is not a valid expression.
   */
  getViewText(kind = ''): unknown {
    return evaluateExpression(this.mdSettings.getSettings(displayRules[kind] ?? VEHICLE_RULE) as string);
  },

  getSearchText(text?: string | null): string {
    return (text ?? '').toLowerCase();
  },

  /**
   * Returns the entry that is shown with this text, in upper or lower case. Returns an empty text if there is none or
   * more than one.
   */
  searchItemBySearchText(
    kind: string | undefined,
    list: MasterDataEntry[] | ObservableArray<MasterDataEntry>,
    matchText: string,
  ): MasterDataEntry | '' {
    const rule = this.getViewText(kind);
    const show = (entry: MasterDataEntry): unknown => {
      if (typeof rule === 'function') return rule(entry);
      return typeof rule === 'string' ? entry[rule] : entry;
    };
    const found = unwrap(list).filter((entry) => toText(unwrap(show(entry))).toLowerCase() === matchText);
    return found.length === 1 ? found[0] : '';
  },
} satisfies ThisType<RegistrationVm>;
