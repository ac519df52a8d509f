import { backEntry, cancelEntry, emptyEntry, footer, okEntry, signedEntry } from '../builders/footer';
import { signaturePad } from '../builders/signaturePad';

/** Settings for packing that is exchanged with a partner, outside of a tour. */
export const loadingEquipment = () => {
  const { canvasResolution, canvasSize } = signaturePad();
  return {
    checkBranch: true,
    exchangeOnly: false,
    sortByMasterData: false,
    editVehicleRegNo: false,
    checkOrderCodeOrAddressId: false,
    editAddress: 'supplier',
    firstColumnEdit: true,
    chooseNewPackingFromList: false,
    addOnlyNewPackingFromList: false,
    signature: {
      enable: 'mandatory',
      signer: 'customer',
      coSigner: 'none',
      turnToSign: true,
      canvasResolution,
      orientation: 1,
      turnOrientation: 9,
      canvasSize,
      footerEntries: footer(emptyEntry(), cancelEntry(), emptyEntry(), signedEntry()),
    },
    packingTextOrder: 'translation-text-id',
    footerEntries: footer(
      backEntry(),
      emptyEntry(),
      emptyEntry(),
      okEntry('$root.loadingEquipment.allowNext($element)'),
    ),
  };
};
