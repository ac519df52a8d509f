/*
 * Prepares a check from the parameters of its caller and the settings, and answers the questions
 * that decide the path to the check list. `initializeWf` comes first: it sets the options on
 * `vehicleCheck` and chooses the first page. The later members read and correct this shared state,
 * for example when the driver chooses another vehicle or enters a mileage. Requests to the
 * back-end are guarded, so that a check can also go on without an answer.
 */
import type { CallParams } from '../../../../contracts/baseVm';
import { ignoreError } from '../../../../core/ignoreError';
import { waitAtMost } from '../../../../core/waitAtMost';
import { ANSWER_TIMEOUT, startsWithMenu, takesTypedVehicle } from '../checkSettings';
import { evaluate } from './evaluateSetting';
import type { RunningCheck } from './state';

/** The start of a check, as its caller and the settings define it. */
export const makeOpeningMembers = (viewmodel: RunningCheck, callParams: CallParams) => {
  const { vehicleCheck, registration } = viewmodel;
  const settings = () => viewmodel.settings();

  // Switches options on but does not reset them, so `vehicleCheck` has to start with its defaults.
  function applyOptions(): void {
    const { defaultLists, toggleDamageStatus, vehicleData, vehicleCheckSignature } = settings();
    if (callParams.useVehicleGroupForCheck) vehicleCheck.useVehicleGroupForCheck(true);
    if (callParams.onlyForTrailer) vehicleCheck.onlyForTrailer(true);
    vehicleCheck.listTypes = callParams.list ?? { truck: 'truck' };
    if (defaultLists) {
      const lists = evaluate(viewmodel, defaultLists, 'initializeWf', { fault: 'Syntax defaultLists: ' });
      // If the expression fails, `evaluate` logs it and returns undefined, and the existing list
      // types stay.
      if (lists) vehicleCheck.defaultListTypes = lists;
    }
    if (toggleDamageStatus) {
      vehicleCheck.toggleDamageStatus(true);
      if (callParams.damageStatusList) vehicleCheck.damageStatusList = callParams.damageStatusList;
    }
    // One of the two pages is enough. With `no` for the vehicle page and `optional` for the
    // signature page, the hours are editable, unless the caller passes something other than `yes`.
    const isEdited =
      vehicleData.editOperatingHours !== 'no' || vehicleCheckSignature.editOperatingHours !== 'no';
    if (isEdited && (callParams.editOperatingHours ?? 'yes') === 'yes') vehicleCheck.editOperatingHours(true);
  }

  // The default applies if the caller names no start view. A loading check then begins directly
  // with the check list.
  async function startLoadingCheck(startView = 'viewVehicleCheckList'): Promise<string> {
    vehicleCheck.vehicleCheckType('LOADING_CHECK');
    vehicleCheck.vehicleTypeList.push('loadingUnit');
    vehicleCheck.vehicleType('loadingUnit');
    const { loadingUnit, getLastVehicleStatus } = callParams;
    if (loadingUnit) {
      vehicleCheck.loadingUnitNumber(loadingUnit.equipmentId);
      vehicleCheck.loadingUnitTruckType(loadingUnit.truckType);
      if (getLastVehicleStatus) {
        const asking = vehicleCheck.getLastVehicleStatus(loadingUnit.equipmentId);
        // A failed request counts as no answer. Because `catch` is attached to the request itself,
        // a failure after the time limit does not become an unhandled rejection either.
        await waitAtMost(ANSWER_TIMEOUT, asking.catch(ignoreError), undefined);
      }
    }
    viewmodel.prevView = startView;
    return startView;
  }

  /**
   * Prepares the check of an unregistered vehicle if the settings allow it. Returns whether the driver is asked which
   * vehicle to check: the registered one or another one.
   */
  function prepareUnregisteredVehicle(): boolean {
    const { useVehicleCheckForUnregisteredVehicle, chooseRegisterdOrUnregisteredVehicle } = settings();
    if (!useVehicleCheckForUnregisteredVehicle || callParams.useForUnregisteredVehicle === 'no') {
      // Only the registered vehicle can be checked here, so its number is taken over at once.
      registration.registeredVehicleNo(registration.vehicleNo());
      return false;
    }
    // Set before the driver has chosen. If they then choose the registered vehicle,
    // `setRegistrationType` takes it back.
    vehicleCheck.useForUnregisteredVehicle(true);
    // Without a registered vehicle there is nothing to choose between, so the question is left
    // out.
    return (
      !!registration.vehicleNo() &&
      chooseRegisterdOrUnregisteredVehicle &&
      (callParams.chooseRegistrationType ?? 'yes') === 'yes'
    );
  }

  function checkCoupleLoadingUnits(): boolean {
    const { coupleLoadingUnits, useSetCoupleState } = settings();
    if (!coupleLoadingUnits || !useSetCoupleState) return false;
    // A failing expression counts as false, so loading units are not coupled by mistake of a
    // setting.
    return !!evaluate(viewmodel, coupleLoadingUnits, 'checkCoupleLoadingUnits', {}, false);
  }

  return {
    /** Returns the first page. */
    async initializeWf(): Promise<string> {
      const { startView, type, trailer, onlyForTrailer } = callParams;
      applyOptions();
      // A loading check leaves here, so it gets neither the type `truck` nor the question about
      // the registration. The type `loadingCheck` with a different start view is prepared like a
      // vehicle check.
      if (startView === 'viewLoadingUnitData' || (!startView && type === 'loadingCheck'))
        return startLoadingCheck(startView);

      if (trailer === 'no') viewmodel.withTrailer(false);
      let firstView = startsWithMenu(callParams) ? 'viewVehicleCheckMenu' : 'viewVehicleData';
      // Read before `prepareUnregisteredVehicle` can set the flag. If only that call sets it,
      // `truck` is still in the list.
      if (!onlyForTrailer && !vehicleCheck.useForUnregisteredVehicle())
        vehicleCheck.vehicleTypeList.push('truck');
      // The choice of the vehicle takes precedence over the menu, even if `startsWithMenu` is
      // true.
      if (prepareUnregisteredVehicle()) firstView = 'viewChooseRegistrationType';
      vehicleCheck.coupleLoadingUnits = checkCoupleLoadingUnits();
      return firstView;
    },

    // Without a choice, nothing changes and undefined is returned. The group is only applied
    // together with a type.
    setRegistrationType(choice?: { type?: string; useVehicleGroupForCheck?: boolean }): string | undefined {
      const { type, useVehicleGroupForCheck } = choice ?? {};
      if (type === 'registered' && vehicleCheck.useForUnregisteredVehicle()) {
        vehicleCheck.useForUnregisteredVehicle(false);
        registration.registeredVehicleNo(registration.vehicleNo());
      }
      if (type === 'unregistered') vehicleCheck.useForUnregisteredVehicle(true);
      if (type && useVehicleGroupForCheck) vehicleCheck.useVehicleGroupForCheck(true);
      return type;
    },

    checkCoupleLoadingUnits,

    checkViewOfflineNotification(): boolean {
      const isOffline =
        viewmodel.network.connectionState() === 'offline' && settings().showOfflineNotification;
      // `getDamageReport` relies on this flag to skip its request. If the settings turn the note
      // off, the flag is false even without a connection, and the request is still made.
      viewmodel.isOffline(isOffline);
      return isOffline;
    },

    /** Applies the entered vehicles to the check. Returns whether the driver has to enter the mileage. */
    async followVehicles(): Promise<boolean> {
      // Must be read before `followVehicles`, which can replace the mileage. If 120000 was typed
      // and 80000 is there afterwards, '80000' is stored. If both are equal, nothing is written.
      const typed = vehicleCheck.mileage();
      vehicleCheck.followVehicles();
      const mileage = vehicleCheck.mileage();
      // The page has stored the typed mileage for the next check. It is corrected if it belonged to another vehicle.
      if (mileage !== typed) await viewmodel.savePersistantData('vehicleMileage', JSON.stringify(mileage));
      // If the settings do not let the driver edit the mileage, a missing one must not send them
      // back to a page where they cannot enter it.
      return vehicleCheck.lacksMileage && settings().vehicleData.editMileage !== 'no';
    },

    /** Returns "registerOnly", "deny", or whether the check list is shown. */
    checkSettingsShowVehicleCheck(): unknown {
      const { registerOnly, showVehicleCheckList } = settings();
      // The setting can be the text "false", which must not hide the check list.
      if (String(registerOnly) === 'true' || callParams.registerOnly) return 'registerOnly';
      // The fallback is true, so a faulty expression shows the check list instead of skipping it.
      return evaluate(viewmodel, showVehicleCheckList, 'checkSettingsShowVehicleCheck', {}, true);
    },

    /** Requests the damages of earlier checks. Returns whether there is a report to show. */
    async getDamageReport(
      numbers?: string[],
      isForUnregistered = false,
      elementType?: string,
    ): Promise<boolean> {
      const { showDamageReport, showImage } = settings();
      if (!showDamageReport && !callParams.showDamageReport) return false;
      const isOnlyChecked = vehicleCheck.useForUnregisteredVehicle();
      // True for an unregistered vehicle that is not one the driver types in. For it, a request is
      // made only if the caller asks with `isForUnregistered`.
      const isOther = isOnlyChecked && !takesTypedVehicle(viewmodel);
      // Makes no request and only tells whether damages are already there.
      if ((isOther && !isForUnregistered) || viewmodel.isOffline()) return vehicleCheck.damageReport();
      // Prevents a second request when the driver passes this step again.
      if (!isOther && vehicleCheck.isReported()) return true;
      const { truck, trailer } = vehicleCheck._vehicles();
      // A missing vehicle becomes an empty text, so the truck stays first and the trailer second.
      // With only trailer T1 this gives ['', 'T1'].
      const checked = [truck?.vehicleNo ?? '', trailer?.vehicleNo ?? ''];
      const isLoadingCheck = vehicleCheck.vehicleCheckType() === 'LOADING_CHECK';
      // A loading check always asks for its loading unit, even if `numbers` is given. Otherwise
      // `numbers` comes before the vehicles of the check.
      const isAnswered = await vehicleCheck.getDamageReport(
        showImage,
        isLoadingCheck ? [vehicleCheck.loadingUnitNumber()] : (numbers ?? (isOther ? undefined : checked)),
        isLoadingCheck ? 'LOADING_UNIT' : elementType,
      );
      // Without an answer, the damages from an unfinished check are still shown.
      return isAnswered || vehicleCheck.damageReport();
    },

    // If the report is turned off, the setting itself is returned and the last check is not read.
    getLastDamageReportFromDb: () => settings().showDamageReport && vehicleCheck.getLastVehicleCheckFromDb(),
  };
};
