import { type ObservableArray, unwrap } from 'knockout';
import { evaluateExpression } from '../../core/codeBinder';
import type { MasterDataEntry } from '../../masterData/mdArrayManager';
import { toText } from '../../model/registration/items';
import type { RegistrationVm } from '../registrationVm';
import type { Selected } from './entries';

/** The settings that say how entries of the lists are shown. */
const displayRules: Record<string, string | undefined> = {
  TRAILER: 'core.registration.trailer.showMasterDataTrailerListValues',
  DRIVER: 'core.registration.driver.showMasterDataDriverListValues',
  CODRIVER: 'core.registration.coDriver.showMasterDataCoDriverListValues',
  SUBCONTRACTOR: 'core.registration.subcontractor.showMasterDataSubcontractorListValues',
  USER: 'core.registration.user.showMasterDataUserListValues',
};
const VEHICLE_RULE = 'core.registration.vehicle.showMasterDataVehicleListValues';

/** Shorter texts are still being typed. */
const SHORTEST_TEXT = 2;

/** What a typed text is looked up by. The text of an entry that was chosen counts as it is. */
export function getMatchText(typed: string | null | undefined, selected: Selected): string {
  const text = typed ?? '';
  if (selected) return text.toLowerCase();
  return text.length < SHORTEST_TEXT ? '' : text.trim().toLowerCase();
}

/** How the lists of the master data are shown and searched. */
export const listTexts = {
  /** A function of the entry, or the name of its member. Throws when the setting is no expression. */
  getViewText(kind = ''): unknown {
    return evaluateExpression(this.mdSettings.getSettings(displayRules[kind] ?? VEHICLE_RULE) as string);
  },

  getSearchText(text?: string | null): string {
    return (text ?? '').toLowerCase();
  },

  /** The entry that is shown as the text, in any case. An empty text when there is none, or more than one. */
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
