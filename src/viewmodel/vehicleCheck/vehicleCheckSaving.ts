/*
 * Completes a vehicle check, queues it and starts the work that follows. The functions run with
 * `VehicleCheckVm` as `this` and share its observables. `_completeFurther` has to fill in the
 * check before `_send` stores it, and `_onStored` belongs after a successful `_send`, because its
 * effects can lock the device or unregister the user. `_checkedVehicles` names the vehicles that
 * count as checked, even without defects.
 */
import { moment } from '../../core/date';
import { ignoreError } from '../../core/ignoreError';
import type { Address } from '../../model/data/address';
import type { CoupledLoadingUnit } from '../../model/data/checkResult';
import { UNFINISHED_CHECK } from '../../model/data/unfinishedCheck';
import type { VehicleCheckResult } from '../../model/data/vehicleCheckResult';
import { VehicleCheckStatus } from '../../model/data/vehicleCheckStatus';
import { SWAP_BODY } from '../check/checkedVehicle';
import type { CheckRegistration } from '../check/checkParent';
import { effectsOf } from '../check/resultValues';
import type { VehicleCheckVm } from '../vehicleCheckVm';

/** Returns the loading units that are chosen on the page, or were coupled before. */
function findCoupledLoadingUnits(registration: CheckRegistration): CoupledLoadingUnit<VehicleCheckStatus>[] {
  // The registration may lack these functions, so a missing one counts as no unit.
  const coupled = [
    { unit: registration.viewSelectedLoadingUnit1?.(), no: registration.coupledLoadingUnit1?.() },
    { unit: registration.viewSelectedLoadingUnit2?.(), no: registration.coupledLoadingUnit2?.() },
  ];
  // A chosen unit takes precedence over a coupled number. The number L1 alone gives `no` L1, the
  // type `SWAP_BODY` and an empty sub type.
  return coupled
    .filter(({ unit, no }) => unit || no)
    .map(({ unit, no = '' }) => ({
      no: unit?.equipmentId ?? no,
      type: unit?.truckType || SWAP_BODY,
      subType: unit?.subType ?? '',
      status: [new VehicleCheckStatus(moment(), 'OK')],
    }));
}

/** Functions that complete a vehicle check and add it to the queue, and the steps after that. */
export const vehicleCheckSaving = {
  async _send(check: VehicleCheckResult, contacts?: Address[]): Promise<void> {
    const { useSetCoupleState } = this._settings();
    // A signed check is sent even if the waiting vehicles cannot be loaded.
    await this._waiting.load().catch(ignoreError);
    // The result and the remaining unfinished vehicles go into one call. A rejection is not
    // swallowed here, unlike that of `load`.
    await this._waiting.storeWithoutCheck((rest) =>
      this.model.sendVehicleCheckResult(check, contacts, this.toggleDamageStatus(), useSetCoupleState, [
        UNFINISHED_CHECK,
        rest,
      ]),
    );
  },

  async _onStored(check: VehicleCheckResult): Promise<void> {
    this.statusFlags(effectsOf(this.resultStatusList(), check.value));
    // The async wrapper also turns a synchronous throw into a rejection, so one failing step does
    // not stop the next. Nothing is awaited.
    const start = async (work: () => unknown) => work();
    start(() => this.model.setVehicleCheckDone(true)).catch(ignoreError);
    start(() => this.model.startVehicleCheckTimer()).catch(ignoreError);
    start(() => this.saveVehicleCheck()).catch(ignoreError);
    if (this.statusFlags().unregisterUser)
      start(() => this.baseVm.registration.unregisterUser()).catch(ignoreError);
  },

  _completeFurther(check: VehicleCheckResult): void {
    this._completeValue('trailerValue');
    Object.assign(check, {
      useForUnregisteredVehicle: this.useForUnregisteredVehicle(),
      unregisteredVehicle: this.unregisteredVehicle() ?? null,
      unregisteredTrailer: this.unregisteredTrailer() ?? null,
    });
    // This appends to the list, so completing the same object twice would duplicate its units.
    if (this.coupleLoadingUnits && (this._isDepartureCheck() || this.isLoadingCheck()))
      check.loadingUnitList.push(...findCoupledLoadingUnits(this.baseVm.registration));
  },

  _checkedVehicles(): string[] {
    // With vehicle groups, a vehicle counts as checked if the driver was shown its check list.
    if (this.useVehicleGroupForCheck())
      return ['truck', 'trailer'].filter((name) => this.vehicleTypeList().includes(name));
    const trailer = this.checkVehicleVisible('trailer') ? ['trailer'] : [];
    // With `onlyForTrailer` and no visible trailer the result is empty.
    return this.onlyForTrailer() ? trailer : ['truck', ...trailer];
  },
} satisfies ThisType<VehicleCheckVm>;
