import { backButton, cancelButton, okButton } from './footer';
import { signaturePad } from './signaturePad';
import { signatureChoices, vehicleCheckMenu } from './vehicleCheckMenu';

/** Settings that the modules `checkList` and `itemCheck` have in common. */
export const checkSwitches = () => ({
  showLastItemCheck: false,
  withAddInfo: true,
  sendMails: false,
  allowCancel: true,
  extendedView: true,
  showCheckList: true,
  changeStatusValue: '',
});

const knowsWhatToCheck =
  "$root.checkList.checkType() === 'LOADING_CHECK' ? !!$root.checkList.loadingUnitNumber() : $root.checkList.checkType() === 'DEPARTURE_CHECK' && !!$root.registration.vehicleNo()";

/**
 * Returns settings for the screens of check lists.
 *
 * @param mileage settings of the fields for mileage and operating hours, if there are any
 */
export function checkScreens<Mileage extends object>(mileage: Mileage) {
  return {
    checkList: { footerBtn1: backButton(), footerBtn3: cancelButton(), footerBtn4: okButton() },
    signature: {
      ...signatureChoices(),
      showCoSignatureField: false,
      ...mileage,
      signer: 'employee',
      ...signaturePad(),
      footerBtn3: cancelButton(),
    },
    resultList: { footerBtn3: cancelButton() },
    dataView: {
      registerVehicle: false,
      showButtonsCoupleDecoupleTrailer: false,
      ...mileage,
      footerBtn3: cancelButton(),
      footerBtn4: okButton(knowsWhatToCheck),
    },
    menu: vehicleCheckMenu('checkListData'),
  };
}
