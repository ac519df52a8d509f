import { allCheckpoints, perCheckpoint } from '../forms/checkpoints';
import { jobRows } from '../forms/editList';
import { footer } from '../forms/footer';
import { listLine } from '../forms/listLine';
import { orderStateIcons } from '../forms/orderStates';
import { noText } from '../forms/values';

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
