import { allCheckpoints, perCheckpoint } from '../builders/checkpoints';
import { jobRows } from '../builders/editList';
import { footer } from '../builders/footer';
import { listLine } from '../builders/listLine';
import { orderStateIcons } from '../builders/orderStates';
import { noText } from '../builders/values';

/** Settings for the page that reminds the driver of a stop. */
export const transactionReminderView = () =>
  perCheckpoint(allCheckpoints, () => ({
    statusButtonEntries: [],
    footerEntries: footer(),
    playAudio: 'popup',
    ...noText('menuStyle', 'caption'),
  }));

/** Settings for the page that reminds the driver of consignments. */
export const reminderView = () => ({
  showImportantNotes: 'exists',
  ...perCheckpoint(allCheckpoints, () => ({
    statusButtonEntries: [],
    statusButtonsForAll: false,
    menuStyle: '',
    list: { ...jobRows(), line3: listLine() },
    iconList: orderStateIcons(),
  })),
});
