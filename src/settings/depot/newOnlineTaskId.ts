/*
 * Combines one general switch with a block of scan, tracking and edit list settings for three
 * checkpoints. The block comes from a function, and a third argument of `perCheckpoint` holds the
 * values that differ for a single checkpoint.
 */
import { perCheckpoint } from '../builders/checkpoints';
import { checkedData, doneIcons, editList, editListFooter } from '../builders/editList';
import { clickActions } from '../builders/itemActions';
import { itemMenus } from '../builders/itemMenus';
import { scanDialog } from '../builders/scanDialog';
import { off, on } from '../builders/values';

/**
 * The block turns `removeOldItem` on, and the last argument sets it to false for
 * `CARGO_CARRIER_LOAD_HUB` alone. Within `jobEditList`, the empty `title` follows both spreads, so
 * it replaces a title that one of the builders may bring along.
 */
export const newOnlineTaskId = () => ({
  showDetailedUpdateView: true,
  ...perCheckpoint(
    ['NEUTRAL', 'CARGO_CARRIER_LOAD_HUB', 'CARGO_CARRIER_UNLOAD_HUB'],
    () => ({
      /**
       * If this is on, requests for new items contain their id, and requests for statuses have a separate list for the
       * dates of a registration.
       */
      alwaysRegisterItem: false,
      requestMode: 'refIdLabelAndState',
      ...off('onlineScan', 'onlineScanConfirmChangeJob', 'obstacleForNonreadableOnly'),
      ...on('removeOldItem', 'extendJob'),
      onlineScanJobStatus: 'TE',
      registeringScan: 'off',
      ...off('checkTrackingStatus', 'checkTrackingTime'),
      trackingTimeInvalidStatus: '',
      jobFinalStatus: [],
      ...off('setComIdActive', 'captureChamber', 'captureRelation'),
      jobPacking: { collective: false },
      tourState: -1,
      ...clickActions(),
      ...off('showStatusIcons', 'showPackagingInfoButton'),
      ...doneIcons(),
      jobEditView: 'jobEditListUnit',
      jobEditList: { ...editList(editListFooter()), ...checkedData(), title: '' },
      scanDialog: scanDialog(),
      ...itemMenus(),
    }),
    { CARGO_CARRIER_LOAD_HUB: { removeOldItem: false } },
  ),
});
