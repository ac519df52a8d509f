import { observable } from 'knockout';
import { escapeText } from '../../../core/markup';
import type { BaseVm } from '../../../viewmodel/baseVm';

type Kind = 'TRAILER' | undefined;

/** What the driver typed instead of choosing it: vehicles and trailers that the master data may not know. */
export const makeNewVehicles = (viewmodel: BaseVm) => {
  const { registration, vehicleCheck } = viewmodel;
  const resultViewText = observable('');
  const resultViewTitle = observable('');
  /** The trailer is coupled on the way out of the page. */
  let coupleTrailerVehicleData = false;

  function ask(text: string, plate: string): void {
    resultViewTitle('vehicleCheck.vehicleData.title');
    resultViewText(`${viewmodel.i18nTranslate(text)}<br><br>${escapeText(plate)}`);
  }
  const getVehiclePlate = () => registration.searchTextVehicle()?.trim() || registration.vehicleNo();
  const getTrailerPlate = () => registration.searchTextTrailer()?.trim() || registration.trailerRegNo();
  const settings = () => viewmodel.settings().vehicleData;

  return {
    resultViewText,
    resultViewTitle,

    checkRegisterNewVehicle(): boolean | 'notAllowed' {
      if (registration.registeredVehicleNo()) return false;
      const answer = registration.checkRegisterNewVehicle('TRUCK', registration.vehicleNo() || undefined);
      if (answer === 'notAllowed') {
        ask('vehicleNo.denyRegisterNewVehicle', getVehiclePlate());
        registration.searchTextVehicle('');
      }
      return answer;
    },

    checkCoupleNewTrailer(): boolean | 'notAllowed' {
      if (registration.registeredTrailerRegNo()) return false;
      const answer = registration.checkRegisterNewVehicle(
        'TRAILER',
        registration.trailerRegNo() || undefined,
      );
      if (answer === 'notAllowed') {
        ask('vehicleNo.denyRegisterNewTrailer', getTrailerPlate());
        registration.searchTextTrailer('');
      }
      return answer;
    },

    /** @param isDenied the trailer is not taken, and its fields are emptied */
    setConfirmRegisterNewVehicleText(kind?: Kind, isDenied = false): void {
      if (kind !== 'TRAILER') ask('vehicleNo.registerNewVehicle', getVehiclePlate());
      else if (!isDenied) ask('vehicleNo.coupleNewTrailer', getTrailerPlate());
      else {
        ask('vehicleNo.denyCoupleNewTrailer', getTrailerPlate());
        registration.searchTextTrailer('');
        registration.trailerRegNo('');
      }
    },

    /** Takes a typed vehicle as if it had been chosen. */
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

    /** Whether the driver is asked about the trailer when he leaves the page. */
    checkCoupleNewTrailerVehicleData(): boolean | 'notAllowed' {
      const { showMasterDataTrailerList, checkTrailerMasterData, trailerNo, trailerRegNo } = registration;
      let answer: boolean | 'notAllowed' = false;
      if (showMasterDataTrailerList) answer = registration.checkRegisterNewVehicle('TRAILER');
      else if (checkTrailerMasterData) {
        const key = settings().editTrailerNo ? 'No' : 'RegistrationNo';
        const value = settings().editTrailerNo ? trailerNo() : trailerRegNo();
        const isKnown = !value || registration.getMasterDataVehicleByKeyValue(key, value).length > 0;
        if (!isKnown) answer = 'notAllowed';
      } else if (!vehicleCheck.useForUnregisteredVehicle())
        answer = !!trailerRegNo() && trailerRegNo() !== registration.registeredTrailerRegNo();
      if (answer !== 'notAllowed') coupleTrailerVehicleData = true;
      return answer;
    },

    /** The trailer is checked as long as there is one. */
    getNextStepAfterCoupleNewTrailer(): string {
      const { vehicleTypeList, listTypes } = vehicleCheck;
      if (!registration.trailerRegNo()) {
        const index = vehicleTypeList().indexOf('trailer');
        if (index >= 0) vehicleTypeList.splice(index, 1);
      } else if (!vehicleTypeList().includes('trailer')) {
        vehicleTypeList.push('trailer');
        if (!viewmodel.callParams.list) listTypes.trailer = 'trailer';
      }
      if (!coupleTrailerVehicleData) return 'prev: viewVehicleData';
      coupleTrailerVehicleData = false;
      return 'saveVehicleData';
    },
  };
};
