/*
 * Supplies the settings for balancing the packing of a whole tour, per checkpoint except
 * 'DOCUMENTATION'. The calculation rules set the direction: a pickup subtracts exchanged packing
 * and skips delivered packing, while the other two rules add both. Order states from 0 to 1500 are
 * the common range, which 'NEUTRAL' narrows to 1030 to 1099; the `jobOrderState` 1090 lies in
 * both. The limits are texts, not numbers.
 */
import { allBut, perCheckpoint } from '../builders/checkpoints';
import { cancelButton, disabledButton, type FooterButton, okButton } from '../builders/footer';
import { noText, off, on } from '../builders/values';

/** Settings for adding up the packing of consignments for their tour. */
const rule = (operationExchanged: string, operationDeliver: string) => ({
  operationExchanged,
  operationDeliver,
  ...off('convertDelivered', 'convertExchanged'),
  editMandatory: true,
});

/** In these buttons, `click` is only the name of an operation. */
const backTo = (click: string): FooterButton => ({ enable: 'true', icon: "'mox_icons_back'", click });

/**
 * Fills the two middle places. In `packingApproval` this has to be spread before `footerBtn3`,
 * because the later key wins: the other way round, the blank button would replace the cancel
 * button. In `cfmPackingRet` no key is repeated, so the order has no effect there.
 */
const blankButtons = () => ({ footerBtn2: disabledButton(), footerBtn3: disabledButton() });

/** Settings for the packing that a whole tour has delivered and taken back. */
export const processPacking = () =>
  perCheckpoint(
    allBut('DOCUMENTATION'),
    () => ({
      ...on('enableProcessPacking', 'confirmNegatedPacking', 'showAskPackingReturned'),
      ...on('showPackingApproval', 'singleProcessPacking'),
      ...off('checkDriverMasterData', 'useConverseIncomingProcessPackingData'),
      ...off('useConverseOutgoingProcessPackingData'),
      ...noText('processPackingInfoText', 'accountDestination', 'accountSource'),
      ...noText('typeForMasterDataCheck', 'checkConditionCallSignature'),
      proPckStatus: 'PEX',
      minOrderState: '0',
      maxOrderState: '1500',
      jobOrderState: '1090',
      signatureSumTemplate: 'masterData/templates/signature/processPackingSignatureSum',
      calcRules: {
        pickup: rule('substract', 'skip'),
        deliver: rule('add', 'add'),
        process: rule('add', 'add'),
      },
      cfmPackingRet: { footerBtn1: backTo('abort'), ...blankButtons(), footerBtn4: disabledButton() },
      packingApproval: {
        ...blankButtons(),
        footerBtn1: backTo('prev'),
        footerBtn3: { ...cancelButton(), click: 'abort' },
        footerBtn4: { ...okButton(), click: 'next' },
      },
      signerType: "'employee'",
    }),
    { NEUTRAL: { minOrderState: '1030', maxOrderState: '1099' } },
  );
