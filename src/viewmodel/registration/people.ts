/*
 * Fills the lists of subcontractors and users from the master data, and registers what the driver
 * chose in them or typed instead. Both kinds take the same path: fillList selects the registered
 * value, getChoice reads the choice back, and the register methods copy it to the field before
 * they hand the field to the registration. The field is therefore what gets registered, even if no
 * list is shown.
 */
import type { ObservableArray } from 'knockout';
import type { MasterDataEntry } from '../../masterData/mdArrayManager';
import { toText } from '../../model/registration/registrationItems';
import type { RegistrationVm } from '../registrationVm';
import { read, type Selected, type Selection } from './selectedEntry';

/** Fills a list. Returns whether the entry with the registered value was selected in it. */
function fillList(
  list: ObservableArray<MasterDataEntry>,
  selected: Selection,
  entries: MasterDataEntry[],
  key: string,
  registered: string,
): boolean {
  list(entries);
  // A registered value that the master data lacks gets an entry of its own, so that it is not
  // lost: 'S9' becomes { Id: 'S9' }. Without a registered value, the selection stays untouched.
  if (registered) selected(entries.find((entry) => entry[key] === registered) ?? { [key]: registered });
  return !!registered;
}

/** Returns the member `key` of the selected entry, or the text that was typed instead. */
function getChoice(selected: Selected, key: string, searchText?: string): unknown {
  // A typed text has no members and is returned itself. An entry whose member is empty is returned
  // as an object, which the register methods have to sort out.
  if (selected) return read(selected, key) || selected;
  return searchText || undefined;
}

/** The subcontractor for whom the driver works, and the user of the device. */
export const people = {
  setSubcontractorForListView(): boolean {
    if (!this.useSubcontractorMasterData) return false;
    const { viewSubcontractorList, selectedSubcontractor } = this;
    const entries = this.mdSubcontractor.getData();
    return fillList(viewSubcontractorList, selectedSubcontractor, entries, 'Id', this.subcontractorNo());
  },

  setUserForListView(): boolean {
    if (!this.useUserMasterData) return false;
    const entries = this.mdUser.getData();
    return fillList(this.viewUserList, this.selectedUser, entries, 'UserName', this.userName());
  },

  GetSubcontractorFromList(): unknown {
    return getChoice(this.selectedSubcontractor(), 'Id', this.searchTextSubcontractor());
  },

  getUserFromList(): unknown {
    return getChoice(this.selectedUser(), 'UserName', this.searchTextUser());
  },

  registerSubcontractor(): Promise<void> {
    const choice = this.showMasterDataSubcontractorList && this.GetSubcontractorFromList();
    // An object here is an entry without an Id. It is skipped, and the field keeps its former
    // value.
    if (choice && typeof choice !== 'object') this.subcontractorNo(toText(choice));
    return this.registration.setSubcontractor(this.subcontractorNo());
  },

  registerUser(): Promise<void> {
    const choice = this.showMasterDataUserList && this.getUserFromList();
    if (choice && typeof choice !== 'object') this.userName(toText(choice));
    return this.registration.setUser(this.userName());
  },

  unregisterUser(): Promise<void> {
    this.userName('');
    // The search text and the selection must go too, because the next registerUser would otherwise
    // take the former user from them.
    this.searchTextUser('');
    this.selectedUser(undefined);
    return this.registration.unregisterUser();
  },

  getPersonnelNumberForRegisteredUser(): string {
    return toText(this._findUser(this.userName())?.PersonnelNumber);
  },

  getFullNameForUserFromMasterData(
    userName: string,
    keys: readonly string[] = ['Name1', 'Name2', 'Name3'],
    separator = ' ',
  ): string {
    // Empty or missing names are left out together with their separator: 'Ann', '' and 'Lee' give
    // 'Ann Lee'. An unknown user gives an empty text.
    const user = this._findUser(userName);
    return keys
      .map((key) => user?.[key])
      .filter(Boolean)
      .join(separator);
  },

  _findUser(userName: string): MasterDataEntry | undefined {
    // If several entries have the same name, the first one counts.
    return this.mdUser.filterByKeyValue('UserName', userName)[0];
  },
} satisfies ThisType<RegistrationVm>;
