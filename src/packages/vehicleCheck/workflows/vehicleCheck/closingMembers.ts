import { ignoreError } from '../../../../core/ignoreError';
import { ReportingLevel } from '../../../../device/reporting';
import { isSomebodyElse } from '../../../../model/registration/registrationItems';
import { ANSWER_TIMEOUT } from '../checkSettings';
import { evaluate } from './evaluateSetting';
import type { RunningCheck } from './state';

/** The signatures of a check, and the steps after them. */
export const makeClosingMembers = (viewmodel: RunningCheck) => {
  const { vehicleCheck, registration, loadingUnit } = viewmodel;
  const settings = () => viewmodel.settings();

  /** Saves the activity status that the expression returns. Returns whether there was one. */
  async function saveActivity(text: string, functionName: string, abort?: boolean): Promise<boolean> {
    const status = evaluate(viewmodel, text, functionName, {}, '', { abort });
    if (status) await viewmodel.saveActivityStatus(status);
    return !!status;
  }

  function setUnregisteredVehicle(): true {
    const vehicleNo = vehicleCheck.unregisteredVehicle()?.vehicleNo;
    if (vehicleNo) registration.vehicleNo(vehicleNo);
    return true;
  }

  /** The registered vehicle and the training mode at the time of the signature. */
  let signedWith = '';
  const describeDevice = () =>
    JSON.stringify([registration.registration.getVehicleNo(), viewmodel.model.isTrainingModeEnabled()]);
  const isAsSigned = () => describeDevice() === signedWith;

  let isSignatureOpen = false;

  /**
   * Whether somebody else signed the last check, or undefined if that is unknown. If it was somebody else, the page
   * does not offer the name of the last signature.
   */
  function hasOtherSigned(): boolean | undefined {
    const last = viewmodel.model.getLastVehicleCheck();
    const present = { driver: registration.driverId(), user: registration.userName() };
    const wasUnnamed = !!last.timestamp && !last.driver && !last.user;
    // The last signer was not registered, but the present driver is, and their name is known. So the name of the last
    // signature is not offered.
    if (wasUnnamed && present.driver && registration.driverName()) return true;
    return isSomebodyElse(last, present);
  }

  return {
    /** Prepares the signature page once for each check, so that it is unchanged when the driver comes back to it. */
    async prepareDriverSignature(): Promise<void> {
      if (isSignatureOpen) return;
      isSignatureOpen = true;
      if (!hasOtherSigned())
        registration.driverName((await viewmodel.loadPersistantData('signerName')) ?? '');
      const { signer, showCoSignatureField } = settings().vehicleCheckSignature;
      const kind = evaluate(viewmodel, signer, 'prepareDriverSignature', {}, '');
      if (kind === 'user') {
        const isSmart = registration.getAppType() === 'SMART';
        vehicleCheck.signerName(isSmart ? registration.deviceId() : registration.userLoginData().user);
      } else if (!kind || kind === 'employee') {
        vehicleCheck.signerName(registration.driverName());
        if (showCoSignatureField) return;
        vehicleCheck.coSignerName(registration.coDriverName());
        viewmodel.showCoSigner(true);
      } else vehicleCheck.signerName(String(kind));
    },

    getSettingsForCoSigner(): void {
      const { coSigner, showCoSignatureField } = settings().vehicleCheckSignature;
      if (!coSigner) return;
      if (showCoSignatureField) viewmodel.showCoSignature(true);
      else viewmodel.showCoSigner(true);
    },

    async saveDriverSignature(): Promise<void> {
      await viewmodel.savePersistantData('signerName', vehicleCheck.signerName());
      const { vehicleData, vehicleCheckSignature } = settings();
      const isAskedTwice = vehicleData.editMileage !== 'no' && vehicleCheckSignature.editMileage !== 'no';
      // The page of the vehicle has already stored the mileage for the next check. If the signature page asks for it
      // again, the driver may have changed it, so it is stored again. Loading checks have no mileage.
      const mileage = isAskedTwice && vehicleCheck.editMileage() && vehicleCheck.mileage();
      if (mileage) await viewmodel.savePersistantData('vehicleMileage', JSON.stringify(mileage));
    },

    /** Prepares the page for the co-signer. Returns whether the co-signer has already seen it. */
    prepareCoDriverSignature(): boolean {
      const isShown = !viewmodel.showSigner();
      if (!vehicleCheck.coSignerName()) vehicleCheck.coSignerName(registration.coDriverName());
      viewmodel.showCoSignature(true);
      viewmodel.showSigner(false);
      return isShown;
    },

    checkViewConfirmOperatingHours(isFromSignature = false): boolean {
      const { vehicleData, vehicleCheckSignature } = settings();
      const { editOperatingHours } = isFromSignature ? vehicleCheckSignature : vehicleData;
      const isAsked = editOperatingHours !== 'no' && vehicleCheck.editOperatingHours();
      if (!isAsked || !vehicleData.checkOperatingHours) return false;
      const reader = { module: 'vehicleData', setting: 'checkOperatingHours' };
      const functionName = 'checkViewConfirmOperatingHours';
      return !!evaluate(viewmodel, vehicleData.checkOperatingHours, functionName, reader, false);
    },

    async setStartActivityStatus(): Promise<boolean> {
      const { setStartActivityStatus } = settings();
      if (!setStartActivityStatus) return false;
      if (!viewmodel.sendStartActivity())
        viewmodel.sendStartActivity(await saveActivity(setStartActivityStatus, 'setStartActivityStatus'));
      return true;
    },

    async setEndOrAbortActivityStatus(isAborted: boolean): Promise<boolean> {
      const { setEndActivityStatus } = settings();
      if (!setEndActivityStatus) return false;
      await saveActivity(setEndActivityStatus, 'setEndOrAbortActivityStatus', isAborted);
      return true;
    },

    /** Ends the check after it was signed and stored. Work that has waited for its end can then begin. */
    endCheck(): void {
      signedWith = describeDevice();
      viewmodel.model.openCheck.end(viewmodel.module);
    },

    checkRegisterUnregisteredVehicle(): 'on' | 'ask' | 'off' {
      if (!registration.canRegisterVehicle()) return 'off';
      const text = settings().registerVehicleAfterVehicleCheck;
      const reader = { fault: 'Syntax registerVehicleAfterVehicleCheck: ' };
      const answer = evaluate(viewmodel, text, 'checkRegisterUnregisteredVehicle', reader, 'off');
      if (!vehicleCheck.unregisteredVehicle() || !isAsSigned()) return 'off';
      if (answer === 'on') setUnregisteredVehicle();
      return answer === 'on' || answer === 'ask' ? answer : 'off';
    },

    setUnregisteredVehicle,

    /**
     * Registers the checked vehicle, unless the registered vehicle or the training mode has changed since the
     * signature. The last page may have been open overnight.
     */
    async registerCheckedVehicle(): Promise<void> {
      if (!isAsSigned()) return;
      const wasOwn = vehicleCheck._isOwnVehicle();
      // If the back-end does not answer, the vehicle is still registered on the device, and the back-end is notified
      // later.
      await registration.registerVehicleInTime(ANSWER_TIMEOUT).catch(ignoreError);
      // There is no lorry if the settings have caused another vehicle to be registered, or if only a trailer was
      // checked.
      const lorry = registration.takeOwnVehicle() && vehicleCheck.data().getVehicleType('truck');
      if (!lorry) return;
      // If the vehicle was already registered before the check, its mileage was saved with the signature. The vehicle
      // may have been driven since, so the mileage is not saved again.
      if (lorry.mileage && !wasOwn) viewmodel.saveInitialPositionDistance(lorry.mileage);
      // If trailers are chosen from a list, the page may not have shown the registered trailer. So if the device's own
      // vehicle was checked, this trailer stays registered.
      const isTrailerHidden = registration.showMasterDataTrailerList && !registration.trailerRegNo();
      if (!wasOwn || !isTrailerHidden) await registration.setTrailer('coupleTrailer');
    },

    /** Locks the device if the chosen result requires it. Resolves when the device is unlocked. */
    async checkLockDevice(): Promise<void> {
      const { lockDevice, lockDeviceReasonText } = vehicleCheck.statusFlags();
      if (!lockDevice) return;
      const [tags, module] = ['workflow', 'vehicleCheck'];
      const { IMPORTANT } = ReportingLevel;
      viewmodel.reporting.report(IMPORTANT, tags, module, 'checkLockDevice', 'Device Locked');
      await viewmodel.routeToTarget('lockDisplay', { lock: true, reasonText: lockDeviceReasonText });
    },

    deleteLoadingUnitsAfterProcess(): boolean {
      if (vehicleCheck.coupleLoadingUnits)
        loadingUnit.deleteLoadingUnitsForProcess('NEUTRAL').catch(ignoreError);
      return vehicleCheck.coupleLoadingUnits;
    },
  };
};
