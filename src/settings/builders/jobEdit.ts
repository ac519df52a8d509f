import { step } from './clicks';
import { allUnitsEntry, finishEntry } from './editList';
import { cameraScanEntry, cancelEntry, emptyEntry, type FooterEntry, footer } from './footer';
import { editStateIcon, isAsked, itemEntry, jobStatusEntry, unitEntries } from './itemMenus';
import type { MenuEntry } from './menu';

/** Whether the stop may be divided, so that the rest of it stays open. */
const canSplit = '$root.allowTransactionSplitting($root.groupage.data())';

export const jobEditFooter = (second = emptyEntry(), last: FooterEntry = finishEntry()) =>
  footer(cameraScanEntry(), second, cancelEntry(), last);

export const continueEntry = (enable = canSplit): FooterEntry => ({
  ...finishEntry(enable),
  click: step('next'),
});

/** The footer for deliveries, in which all packages can get one status. */
export const unitFooter = (last: FooterEntry) => jobEditFooter(allUnitsEntry(), last);

export const packingEntry = () =>
  itemEntry('jobEditMenu.packing', 'setJobPacking', { icon: editStateIcon('Packing') });

/** Returns the menu entry that postpones a consignment, so that the driver can do another one first. */
export const deferEntry = (enable = '$root.groupage.data().job().length > 1') =>
  itemEntry('jobEditMenu.deferJob', 'askDeferJob', { enable });

export const packedJobEntries = () => [jobStatusEntry(), packingEntry(), deferEntry()];

/** Returns the entries of `unitEntries`, with other fields for remark and photos. */
export function changedUnitEntries(remark: Partial<MenuEntry>, images: Partial<MenuEntry>): MenuEntry[] {
  const [status, remarkEntry, imagesEntry] = unitEntries() as [MenuEntry, MenuEntry, MenuEntry];
  return [status, { ...remarkEntry, ...remark }, { ...imagesEntry, ...images }];
}

export const unitEntriesWithImages = () =>
  changedUnitEntries({ enable: isAsked('Remark').replace('!==', '!=') }, { enable: 'true' });

export const hiddenUnlessAskedEntries = () =>
  changedUnitEntries(
    { enable: 'true', visible: isAsked('Remark') },
    { enable: 'true', visible: isAsked('Image') },
  );
