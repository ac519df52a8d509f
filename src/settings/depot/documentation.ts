/*
 * Returns settings for recording packages, bulky goods and loading areas, and for finding images.
 * Both footers take the standard confirm entry and then overwrite its action, so the spread of
 * `okEntry` has to come first.
 */
import { stepTo } from '../builders/clicks';
import { cancelEntry, emptyEntry, footer, okEntry } from '../builders/footer';
import { noList, noText, off } from '../builders/values';

/** Settings for photos of packages. */
export const packageDoc = () => ({
  packageDocMenu: { menuStyle: '', entries: [] },
  ...noText('defaultStatus', 'addInfoInitial'),
  defaultCheckpoint: 'DOCUMENTATION',
  ...off('showJobLabelInput', 'showAddInfoInput', 'startTerminalEmulation'),
  ...noList('useAddInfoAsDropDown', 'orderCodeEntries'),
  footerEntries: footer(emptyEntry(), emptyEntry(), cancelEntry(), {
    ...okEntry('$root.viewAllowNext($element) && $root.settings().defaultStatus'),
    click: '$root.next',
  }),
});

export const bulkinessDoc = () => ({ statusValue: '101', defaultCheckpoint: 'DOCUMENTATION' });

/**
 * `stepTo` is spread after `okEntry()`, so its properties win where both define the same one. In
 * reverse order, confirming could miss the step `registerNewItem`.
 */
export const loadingAreaDoc = () => ({
  statusValue: '201',
  useCargoCapacityManager: false,
  enrichJobStatus: '',
  followWorkflow: [],
  defaultCheckpoint: 'DOCUMENTATION',
  footerEntries: footer(emptyEntry(), emptyEntry(), cancelEntry(), {
    ...okEntry(),
    ...stepTo('registerNewItem'),
  }),
});

export const searchImage = () => ({ searchLevel: 'job', providerId: '' });
