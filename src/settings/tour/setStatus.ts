import { allBut, perCheckpoint } from '../forms/checkpoints';
import { confirmFooter, notesButtons } from '../forms/footer';
import { noList, noText } from '../forms/values';

/** What a new status asks for besides. */
const further = () => ({
  ...noText('statusEnrichment', 'keyValuePairView'),
  keyValuePairStatus: true,
  ...noList('genericStatusDialogs', 'followWorkflow'),
});

/** Of stops. */
export function transactionSetStatus() {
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

/** Of tours. */
export const processSetStatus = () => further();

export const remark = () => ({
  selectOptions: '{allowEdit: true, values: []}',
  footerEntries: confirmFooter(),
});
