import { quoted, stepTo } from '../builders/clicks';
import { backEntry, cameraScanEntry, type FooterEntry, footerEntry } from '../builders/footer';
import { entry } from '../builders/menu';

/** Like `dataStep`, but with the blanks and the last argument that this list has in configurations. */
const listStep = (result: string) =>
  `function (data, event) { $root.step(data, event, ${quoted(result)}, null);}`;

const doneEntry = () =>
  footerEntry({
    enable: 'true',
    icon: "($root.groupage.reducedVisibilityIndicator() ? 'mox_icons_hide_resolved' : 'mox_icons_show_resolved')",
    click:
      'function(){$root.groupage.reducedVisibilityIndicator() ? $root.showDoneTransactions() : $root.hideDoneTransactions()}',
  });

const checkedEntry = (enable: string) =>
  footerEntry({ enable, icon: "'mox_icons_forward'", click: listStep('checkeddone') });

const checkedInTours = () =>
  checkedEntry('($root.getCountCheckedTraInProcColl($root.groupage.data().process()) >= 1)');

const checkedInData = () => checkedEntry('$root.getCountCheckedTraInDataSet($root.groupage.data()) >= 1');

const sortEntry = () =>
  footerEntry({ enable: 'true', icon: "'mox_icons_rearrange'", click: listStep('enableSorting') });

const moveEntry = (icon: string, click: string) =>
  footerEntry({
    enable: '$root.groupage.activeData() != null',
    icon,
    click: `function (data, event) { ${click}}`,
    visible: '$root.sortMode() && !$root.startSortingFirstEnabled()',
  });

const whileSorting = () => [
  footerEntry({
    enable: 'true',
    icon: "'mox_icons_cancel'",
    click: listStep('abortSorting'),
    visible: '$root.sortMode()',
  }),
  moveEntry("'mox_icons_up'", '$root.moveTraMatchUp()'),
  moveEntry("'mox_icons_down'", '$root.moveTraMatchDown()'),
  footerEntry({
    enable: 'true',
    icon: "'mox_icons_ok'",
    click: `$root.startSortingFirstEnabled() ? ${listStep('finishSorting')} : ${listStep('disableSorting')}`,
    visible: '$root.sortMode()',
  }),
];

/**
 * Returns a footer with a back button and these entries. While the driver sorts the list, there are other buttons
 * instead.
 */
const listFooter = (entries: FooterEntry[]) => ({
  footerEntries: [
    ...[{ ...backEntry(), click: "function() {$root.step('prev')}" }, ...entries].map((place) => ({
      ...place,
      visible: '!$root.sortMode()',
    })),
    ...whileSorting(),
  ],
});

const filterEntry = (colour: string, checkpoint: string) =>
  entry({
    caption: "'transactionList.filterLTL'",
    icon: `{'mox_icons_search': true, '${colour}': true}`,
    ...stepTo('setFilter', { filter: [checkpoint] }),
  });

function filterFooter() {
  const { footerEntries } = listFooter([doneEntry(), cameraScanEntry(), checkedInTours()]);
  // These two buttons stay while the driver sorts.
  footerEntries[1] = filterEntry('mox-green', 'CARGO_PRECARRIER_LOAD');
  footerEntries[2] = filterEntry('mox-red', 'CARGO_PRECARRIER_UNLOAD');
  return { footerEntries };
}

export const transactionListFooters = () => ({
  footerPro: listFooter([doneEntry(), cameraScanEntry(), checkedInTours()]),
  footerGroup: listFooter([doneEntry(), cameraScanEntry(), checkedInTours()]),
  footerCheck: listFooter([doneEntry(), sortEntry(), checkedInData()]),
  footerSort: listFooter([doneEntry(), cameraScanEntry(), checkedInData()]),
  footerJob: filterFooter(),
});
