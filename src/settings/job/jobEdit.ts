import { perCheckpoint } from '../builders/checkpoints';
import { step } from '../builders/clicks';
import { doneIcons, editList, finishEntry, jobRows } from '../builders/editList';
import { cancelEntry, emptyEntry, footer } from '../builders/footer';
import { itemMenus, jobMenu, jobStatusEntry } from '../builders/itemMenus';
import { deferEntry, packedJobEntries } from '../builders/jobEdit';
import { listLine } from '../builders/listLine';
import { off, on } from '../builders/values';

function menus() {
  const { jobMenus, jobAllMenus } = itemMenus([]);
  return {
    jobMenus: { ...jobMenus, jobSubMenu: jobMenu(), jobSubStatusMenu: jobMenu() },
    jobAllMenus: { ...jobAllMenus, jobAllSubMenu: jobMenu(), jobAllSubStatusMenu: jobMenu() },
  };
}

const packed = () => ({ jobMenus: { jobMenu: { entries: packedJobEntries() } } });

/**
 * Returns a footer with which the driver can leave a stop that has no consignments, or finish a stop whose consignments
 * are all done.
 */
const unloadFooter = () =>
  footer(
    emptyEntry(),
    emptyEntry(),
    { ...cancelEntry(), enable: '$root.groupage.data().job().length === 0' },
    {
      ...finishEntry(
        '$root.groupage.data().job().length > 0 && $root.groupage.data().job().minOrderState() >= 1090',
      ),
      click: step('next'),
    },
  );

/** Settings for the pages on which the driver works on the consignments of a stop, one after the other. */
export const jobEdit = () =>
  perCheckpoint(
    [
      'GROUPAGE_SERVICE_PICKUP',
      'GROUPAGE_SERVICE_DELIVERY',
      'CARGO_PRECARRIER_LOAD',
      'CARGO_PRECARRIER_UNLOAD',
      'CARGO_CARRIER_LOAD',
      'CARGO_CARRIER_UNLOAD',
      'SERVICE',
    ],
    () => ({
      jobPacking: { collective: true },
      extendJob: true,
      ...off('showStatusIcons', 'showPhotoIcon', 'waitForDataTransmission'),
      jobEditView: 'jobEditList',
      jobEdit: {
        showJobInformationRow: false,
        withList: true,
        iterateJobMenu: false,
        showJobMenu: "'viewJobMenu'",
      },
      ...doneIcons(),
      jobEditList: {
        ...editList(footer(emptyEntry(), emptyEntry(), cancelEntry(), finishEntry())),
        ...on('showImportantNotes', 'checkJobData'),
        showSum: false,
        list: { ...jobRows(), line3: listLine() },
      },
      ...menus(),
    }),
    {
      GROUPAGE_SERVICE_PICKUP: packed(),
      GROUPAGE_SERVICE_DELIVERY: { jobMenus: { jobMenu: { entries: [jobStatusEntry(), deferEntry()] } } },
      CARGO_PRECARRIER_LOAD: packed(),
      CARGO_PRECARRIER_UNLOAD: packed(),
      CARGO_CARRIER_LOAD: { jobPacking: { collective: false } },
      CARGO_CARRIER_UNLOAD: {
        jobPacking: { collective: false },
        jobEditList: { footerEntries: unloadFooter() },
      },
      SERVICE: { jobPacking: { collective: false }, jobEditList: { showImportantNotes: false } },
    },
  );
