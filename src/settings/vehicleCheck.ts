/*
 * Defines the settings for checking a vehicle before use: which views and fields appear, what may
 * be edited, and which buttons each page has. Most values are plain switches. The logic sits in a
 * few expression strings above the object, which decide whether a loading unit suits the vehicle
 * or trailer, read a vehicle number from a scanned code, and enable the OK button.
 * `fitsTheVehicle` picks the sub type by `type` and gives false if that is neither truck nor
 * trailer, or if there is no list of compatible units.
 */
import { step } from './builders/clicks';
import {
  backButton,
  backEntry,
  cancelButton,
  cancelEntry,
  emptyEntry,
  footer,
  footerEntry,
  okButton,
  okEntry,
} from './builders/footer';
import { signaturePad } from './builders/signaturePad';
import { signatureChoices, vehicleCheckMenu } from './builders/vehicleCheckMenu';

/** Whether the registered vehicle, or its trailer, can carry this loading unit. */
const fitsTheVehicle = `function(){
  var registration = self.baseVm.registration;
  var subTypes = { truck: registration.vehicleSubType, trailer: registration.trailerSubType };
  var compatible = subTypes[type] && registration.getCompatibleLoadingUnits(subTypes[type]());
  return !!compatible && compatible.indexOf(loadingUnit.truckType) !== -1;
}()`;

/**
 * Used for vehicle and trailer alike. A scan without the field, or no scan at all, gives
 * `{vehicleNo: null}` instead of an error, while `{Fahrzeugnummer: '12'}` gives `{vehicleNo:
 * '12'}`.
 */
const scannedVehicleNo = '{vehicleNo: QR && QR.Fahrzeugnummer ? QR.Fahrzeugnummer : null}';

/**
 * Returns an expression: whether the OK button is enabled. In a departure check, the driver must have entered a
 * vehicle. In a loading check, the page decides.
 */
const canContinue = (vehicle: string) =>
  `$root.vehicleCheck.vehicleCheckType() === 'LOADING_CHECK' ? $root.viewAllowNext($element) : !!${vehicle}.trim()`;

/**
 * This object is created once when the module loads, so everything that imports it shares it, and
 * a change made to it at run time would be seen everywhere. The two uses of `canContinue` read
 * different members: the vehicle page tests `vehicleRegNo`, the loading unit page `vehicleNo`.
 * Both trim the entry, so blanks alone leave OK disabled in a departure check. Some switches are
 * booleans and others texts such as 'false' or 'no', so keep the form of a value when changing it.
 */
export const vehicleCheck = {
  setStartActivityStatus: '',
  setEndActivityStatus: '',
  showOfflineNotification: false,
  withAddInfo: true,
  registerOnly: false,
  useVehicleCheckForUnregisteredVehicle: false,
  chooseRegisterdOrUnregisteredVehicle: false,
  registerVehicleAfterVehicleCheck: "'off'", // 'on', 'ask' or 'off'
  footerEntriesConfirmView: footer(emptyEntry(), emptyEntry(), cancelEntry(), okEntry()),
  defaultLists: "{truck: 'truck', trailer: 'trailer', loadingUnit: 'loadingUnit'}",
  showHintForDefaultList: false,
  showDamageReport: false,
  toggleDamageStatus: false,
  checkListView: 'twoPages', // or "onePage"
  sendMails: true,
  allowCancel: true,
  followWorkflow: [],
  useSetCoupleState: false,
  coupleLoadingUnits: 'false',
  useLoadingUnitMasterDataList: {
    sortLoadingUnitLists: 'ascending',
    filterLoadingUnitData: fitsTheVehicle,
    enable: false,
    getLoadingUnitsByBranch: false,
    getOnlyUncoupledLoadingUnits: false,
    includeDeleted: false,
    allowAddNewLoadingUnit: false,
    newLoadingUnitType: 'SWAP_BODY',
    showMasterDataLoadingUnitListValues: 'function(item) { return item.equipmentId; }',
  },
  extendedView: true,
  showVehicleCheckList: 'true', // an expression; if it returns "deny", the check is refused
  changeStatusValue: '',
  showRemark: true,
  showImage: true,
  confirmGetDamageReportForSelectedVehicle: false,
  useOfflineDamageReport: false,
  aksForCoupleLoadingUnits: false,
  vehicleCheckList: {
    footerBtn1: backButton(),
    footerBtn3: cancelButton(),
    footerBtn4: okButton(),
  },
  vehicleCheckSignature: {
    ...signatureChoices(),
    editMileage: 'no', // "no", "optional" or "mandatory"
    prefillMileage: 'empty', // or "lastMileage"
    editOperatingHours: 'no',
    signer: "'employee'", // 'employee', 'user', or the name itself
    ...signaturePad(),
    showCoSignatureField: false,
    footerBtn3: cancelButton(),
  },
  vehicleCheckResultList: {
    showRemark: true,
    remarkEditable: false,
    showImage: true,
    imageEditable: false,
    footerBtn3: cancelButton(),
  },
  damageResultList: {
    showRemark: true,
    remarkEditable: false,
    footerEntries: footer(
      { ...backEntry(), click: step('prevVehicleData') },
      emptyEntry(),
      cancelEntry(),
      okEntry(),
    ),
  },
  vehicleData: {
    registerVehicle: false,
    showButtonsCoupleDecoupleTrailer: false,
    editTrailerNo: false,
    editMileage: 'optional',
    prefillMileage: 'empty',
    editOperatingHours: 'no',
    checkOperatingHours: 'false',
    footerBtn3: cancelButton(),
    footerBtn4: okButton(canContinue('$root.registration.vehicleRegNo()')),
    footerEntriesConfirmView: footer(backEntry(), emptyEntry(), emptyEntry(), okEntry()),
    footerEntriesLoadingUnit: footer(
      emptyEntry(),
      emptyEntry(),
      cancelEntry(),
      okEntry(canContinue('$root.registration.vehicleNo()')),
    ),
    footerEntriesScanQRCode: footer(emptyEntry(), emptyEntry(), cancelEntry()),
    scanVehicleQRCode: false,
    scanVehicle: false,
    scanTrailerQRCode: false,
    scanTrailer: false,
    useCameraScan: false,
    loadingUnitCameraScan: false,
    loadingUnitScan: false,
    mappingQRCode: scannedVehicleNo,
    mappingQRCodeTrailer: scannedVehicleNo,
    footerEntriesGetVehicleData: footer(
      backEntry(),
      emptyEntry(),
      emptyEntry(),
      footerEntry({
        enable: '!!$root.registration.selectedVehicle()',
        click: step('useUnregisteredVehicle'),
        icon: "'mox_icons_ok'",
      }),
    ),
  },
  vehicleCheckMenu: vehicleCheckMenu('vehicleData'),
};
