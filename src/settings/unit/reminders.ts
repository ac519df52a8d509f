import { allCheckpoints, perCheckpoint } from '../builders/checkpoints';
import { jobRows } from '../builders/editList';
import { footer } from '../builders/footer';
import { listLine } from '../builders/listLine';
import { orderStateIcons } from '../builders/orderStates';
import { noText } from '../builders/values';

/** The page that reminds of a stop. */
export const transactionReminderView = () =>
  perCheckpoint(allCheckpoints, () => ({
    statusButtonEntries: [],
    footerEntries: footer(),
    playAudio: 'popup',
    ...noText('menuStyle', 'caption'),
  }));

/** The page that reminds of consignments. */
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
