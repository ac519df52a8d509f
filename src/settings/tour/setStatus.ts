/*
 * Builds the settings for the dialogs in which a driver sets a status, for stops, for tours and
 * for remarks. Stops and tours share the values of `further`; stops get them separately for the
 * checkpoints other than NEUTRAL, together with the conditions for remarks and images.
 */
import { allBut, perCheckpoint } from '../builders/checkpoints';
import { confirmFooter, notesButtons } from '../builders/footer';
import { noList, noText } from '../builders/values';

/** Further settings for a new status. */
const further = () => ({
  ...noText('statusEnrichment', 'keyValuePairView'),
  keyValuePairStatus: true,
  ...noList('genericStatusDialogs', 'followWorkflow'),
});

/** Settings for the statuses of stops. */
export function transactionSetStatus() {
  // Taken out so that `enable` and `icon` can follow its own properties below, since the later
  // value wins.
  const { footerBtn1, ...buttons } = notesButtons();
  return {
    notes: { footerBtn1: { ...footerBtn1, enable: 'false', icon: '' }, ...buttons },
    ...perCheckpoint(allBut('NEUTRAL'), () => ({
      ...further(),
      ...noText('checkConditionCallRemark', 'checkConditionCallImage', 'checkConditionCallGoodsImage'),
      ...noText('checkConditionCallDocumentImage', 'checkConditionCallReasonCode', 'activityStatusRule'),
      acquireStatusAppointments: {},
      orderOfImageCheck: ['goodsImage', 'image', 'docImage'],
    })),
  };
}

/** Settings for the statuses of tours. */
export const processSetStatus = () => further();

export const remark = () => ({
  selectOptions: '{allowEdit: true, values: []}',
  footerEntries: confirmFooter(),
});
