import { ignoreError } from '../../../../core/ignoreError';
import { ReportingLevel } from '../../../../device/reporting';
import { isSomebodyElse } from '../../../../model/registration/items';
import { LONGEST_ANSWER } from '../checkSettings';
import { evaluate } from './settings';
import type { RunningCheck } from './state';

/** Who signs a check, and what follows from it. */
export const makeClosingMembers = (viewmodel: RunningCheck) => {
  const { vehicleCheck, registration, loadingUnit } = viewmodel;
  const settings = () => viewmodel.settings();

  /** Gives whether there was a status to save. */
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

  /** The registered vehicle and the mode, as they were when the check was signed. */
  let signedWith = '';
  const describeDevice = () =>
    JSON.stringify([registration.registration.getVehicleNo(), viewmodel.model.isTrainingModeEnabled()]);
  const isAsSigned = () => describeDevice() === signedWith;

  let isSignatureOpen = false;

  /** The name of the last signature is offered again, but not to another driver than was registered then. */
  function hasOtherSigned(): boolean | undefined {
    const last = viewmodel.model.getLastVehicleCheck();
    const present = { driver: registration.driverId(), user: registration.userName() };
    const wasUnnamed = !!last.timestamp && !last.driver && !last.user;
    // What is known of the present driver is surely his own name.
    if (wasUnnamed && present.driver && registration.driverName()) return true;
    return isSomebodyElse(last, present);
  }

  return {
    /** Once for each check: who comes back to the signature finds it as he left it. */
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
      // The page of the vehicle has stored what was typed there, to offer it the next time. Loading checks have none.
      const mileage = isAskedTwice && vehicleCheck.editMileage() && vehicleCheck.mileage();
      if (mileage) await viewmodel.savePersistantData('vehicleMileage', JSON.stringify(mileage));
    },

    /** Gives whether the co-signer has the page already. */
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

    /** It is signed and stored: what has waited for that begins. */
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

    /** The pages before may have stood there since yesterday: what was registered since then stays. */
    async registerCheckedVehicle(): Promise<void> {
      if (!isAsSigned()) return;
      const wasOwn = vehicleCheck._isOwnVehicle();
      // Without an answer the device has the vehicle all the same, and tells of it later.
      await registration.registerVehicleInTime(LONGEST_ANSWER).catch(ignoreError);
      // None where the settings have had another one registered, or where a trailer was checked alone.
      const lorry = registration.takeOwnVehicle() && vehicleCheck.data().getVehicleType('truck');
      if (!lorry) return;
      // One that the device had before has its mileage since it was signed for, and may have been driven.
      if (lorry.mileage && !wasOwn) viewmodel.saveInitialPositionDistance(lorry.mileage);
      // Where a list offers trailers, the page of the vehicle may have shown none: its own one keeps what it pulls.
      const isTrailerHidden = registration.showMasterDataTrailerList && !registration.trailerRegNo();
      if (!wasOwn || !isTrailerHidden) await registration.setTrailer('coupleTrailer');
    },

    /** Ends when the lock does. */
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
