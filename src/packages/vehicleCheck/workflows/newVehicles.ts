import { observable } from 'knockout';
import { ignoreError } from '../../../core/ignoreError';
import { escapeText } from '../../../core/markup';
import { waitAtMost } from '../../../core/waitAtMost';
import type { BaseVm } from '../../../viewmodel/baseVm';
import { ANSWER_TIMEOUT, keepsOwnTrailer } from './checkSettings';

type Kind = 'TRAILER' | undefined;
/** True if the driver has to confirm the vehicle, "notAllowed" if it is refused. */
type Answer = boolean | 'notAllowed';

/** Vehicles and trailers that the driver typed instead of choosing them. The master data may not know them. */
export const makeNewVehicles = (viewmodel: BaseVm) => {
  const { registration, vehicleCheck, software, mdVehicle } = viewmodel;
  const resultViewText = observable('');
  const resultViewTitle = observable('');
  /**
   * True if the driver has already left the page. After the trailer is coupled, the workflow then continues instead of
   * returning to the page.
   */
  let hasLeftPage = false;

  function setMessage(text: string, plate: string): void {
    resultViewTitle('vehicleCheck.vehicleData.title');
    resultViewText(`${viewmodel.i18nTranslate(text)}<br><br>${escapeText(plate)}`);
  }
  const getVehiclePlate = () => registration.searchTextVehicle()?.trim() || registration.vehicleNo();
  const getTrailerPlate = () => registration.searchTextTrailer()?.trim() || registration.trailerRegNo();
  const settings = () => viewmodel.settings().vehicleData;

  /**
   * Returns the answer of `check`. If it refuses a vehicle, requests the current vehicle list from the back-end, and
   * checks again.
   *
   * @param unchecked the answer if the device knows no vehicles at all
   */
  async function askBeforeRefusal(check: () => Answer, unchecked: boolean): Promise<Answer> {
    const answer = check();
    if (answer !== 'notAllowed') return answer;
    const requesting = software.requestVehicleMasterData().catch(ignoreError);
    await waitAtMost(ANSWER_TIMEOUT, requesting, undefined);
    return mdVehicle.getData().length ? check() : unchecked;
  }

  const checkNewVehicle = (kind: string, value?: string): Promise<Answer> =>
    askBeforeRefusal(() => registration.checkRegisterNewVehicle(kind, value), true);

  function isTypedTrailerKnown(): boolean {
    const { editTrailerNo } = settings();
    const typed = editTrailerNo ? registration.trailerNo() : registration.trailerRegNo();
    return !typed || !!registration.findTypedTrailer(typed, editTrailerNo);
  }

  return {
    resultViewText,
    resultViewTitle,

    async checkRegisterNewVehicle(): Promise<Answer> {
      if (registration.registeredVehicleNo()) return false;
      const answer = await checkNewVehicle('TRUCK', registration.vehicleNo() || undefined);
      if (answer === 'notAllowed') {
        setMessage('vehicleNo.denyRegisterNewVehicle', getVehiclePlate());
        registration.searchTextVehicle('');
      }
      return answer;
    },

    async checkCoupleNewTrailer(): Promise<Answer> {
      if (registration.registeredTrailerRegNo()) return false;
      const answer = await checkNewVehicle('TRAILER', registration.trailerRegNo() || undefined);
      if (answer === 'notAllowed') {
        setMessage('vehicleNo.denyRegisterNewTrailer', getTrailerPlate());
        registration.searchTextTrailer('');
      }
      return answer;
    },

    /** @param isDenied if true, the trailer is refused, and its fields are cleared */
    async setConfirmRegisterNewVehicleText(kind?: Kind, isDenied = false): Promise<void> {
      if (kind !== 'TRAILER') setMessage('vehicleNo.registerNewVehicle', getVehiclePlate());
      else if (!isDenied) setMessage('vehicleNo.coupleNewTrailer', getTrailerPlate());
      else {
        setMessage('vehicleNo.denyCoupleNewTrailer', getTrailerPlate());
        registration.searchTextTrailer('');
        registration.trailerRegNo('');
        registration.trailerNo('');
        if (!keepsOwnTrailer(viewmodel)) await registration.saveTrailerRegNo();
      }
    },

    /** Selects a typed vehicle as if the driver had chosen it from the list. */
    setSelectedVehicle(kind?: Kind): boolean {
      const { showMasterDataVehicleList: isVehicleListed, showMasterDataTrailerList: isTrailerListed } =
        registration;
      if (kind === 'TRAILER' && !isTrailerListed) return true;
      if (kind === 'TRAILER') {
        const plate = registration.searchTextTrailer()?.trim() ?? '';
        registration.selectedTrailer({ RegistrationNo: plate, No: plate, masterData: false });
        return true;
      }
      const isTaken = isTrailerListed
        ? isVehicleListed
        : isVehicleListed || (settings().registerVehicle && !!registration.selectedVehicle());
      if (isTaken)
        registration.selectedVehicle({
          No: registration.searchTextVehicle()?.trim() ?? '',
          masterData: false,
        });
      return isTaken;
    },

    resetTrailer(): true {
      if (registration.showMasterDataTrailerList) registration.searchTextTrailer('');
      else {
        registration.trailerRegNo('');
        registration.trailerNo('');
      }
      return true;
    },

    getRegisteredVehicle: () => !registration.registeredVehicleNo(),

    /** Called when the driver leaves the page. Returns whether they have to confirm the trailer. */
    async checkCoupleNewTrailerVehicleData(): Promise<Answer> {
      const { showMasterDataTrailerList, checkTrailerMasterData, trailerRegNo } = registration;
      let answer: Answer = false;
      if (showMasterDataTrailerList) answer = await checkNewVehicle('TRAILER');
      else if (checkTrailerMasterData)
        answer = await askBeforeRefusal(() => (isTypedTrailerKnown() ? false : 'notAllowed'), false);
      else if (!vehicleCheck.useForUnregisteredVehicle())
        answer = !!trailerRegNo() && trailerRegNo() !== registration.registeredTrailerRegNo();
      if (answer !== 'notAllowed') hasLeftPage = true;
      return answer;
    },

    /** Adds the trailer to the check, or removes it if there is none. Returns the next step. */
    getNextStepAfterCoupleNewTrailer(): string {
      const { vehicleTypeList, listTypes } = vehicleCheck;
      if (!registration.trailerRegNo()) {
        const index = vehicleTypeList().indexOf('trailer');
        if (index >= 0) vehicleTypeList.splice(index, 1);
      } else if (!vehicleTypeList().includes('trailer')) {
        vehicleTypeList.push('trailer');
        if (!viewmodel.callParams.list) listTypes.trailer = 'trailer';
      }
      if (!hasLeftPage) return 'prev: viewVehicleData';
      hasLeftPage = false;
      return 'saveVehicleData';
    },
  };
};
