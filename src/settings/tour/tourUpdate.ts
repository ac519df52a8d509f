/*
 * Builds the settings for updates of the tours: what is shown afterwards, what must be confirmed
 * and which dialogs appear. Values that depend on the checkpoint are made by a function, with
 * exceptions for NEUTRAL, whose update views are switched off.
 */
import { allCheckpoints, perCheckpoint } from '../builders/checkpoints';
import { noList, off, on } from '../builders/values';

/** Settings for what follows after an update of the tours. */
export const tourUpdateResult = () => ({
  showDataChange: 'false',
  autoAcknowledgeTra: false,
  ...on('setAutoOpenProcessingOnUpdate', 'setAutoStartTourOnUpdate'),
  autoAckCheckpoints: ['GROUPAGE_SERVICE_PICKUP'],
  ...on('autoCloseCrossoverTrafficWorkflow', 'showDetailedUpdateView'),
  followWorkflow: [],
  ...perCheckpoint(
    allCheckpoints,
    () => ({
      ...on('showUpdateViewAdd', 'showUpdateViewUpdate', 'showUpdateViewDelete', 'showUpdateViewSync'),
      /** With "each", new stops and consignments wait for the driver's confirmation. */
      showConfirmationView: 'each',
      ...off('showConfirmationViewAfterPreload', 'showDetailViewForDeletedJobs'),
    }),
    {
      NEUTRAL: off('showUpdateViewAdd', 'showUpdateViewUpdate', 'showUpdateViewDelete', 'showUpdateViewSync'),
    },
  ),
});

/**
 * Here `showImportantNotes` is a text, not a boolean like `showSum`.
 */
export const tourUpdateConfirm = () => ({ showSum: false, showImportantNotes: 'exists' });

/**
 * A function, because `perCheckpoint` expects one and the other places call it for themselves.
 */
const dialogs = () => noList('dialogEntriesComplete', 'dialogEntriesSingleTra', 'dialogEntriesSingleJob');

/**
 * The same three lists are set for updates, for the preload and for the preload by checkpoint.
 */
export const tourUpdateChange = () => ({
  update: dialogs(),
  preload: dialogs(),
  checkpointPreload: perCheckpoint(allCheckpoints, dialogs),
});
