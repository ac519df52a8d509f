/*
 * Converts couple states into a request with one forced action per state, leaving out empty
 * values.
 */
import { isTruthy, keep } from '../../../core/fields';
import type { HostRecord } from '../../../core/objectSerializer';
import type { CoupledUnit, CoupleState } from '../../data/coupleState';

/**
 * Without a number the unit is null, so the caller's keep drops it entirely, even if a branch or
 * type is set.
 */
const hostUnit = (unit: CoupledUnit): Partial<HostRecord> | null =>
  unit.loadingUnitNo
    ? keep(isTruthy, {
        LoadingUnitNo: unit.loadingUnitNo,
        LoadingUnitBranch: unit.loadingUnitBranch,
        LoadingUnitType: unit.loadingUnitType,
      })
    : null;

export const coupleStateRequest = (states: readonly CoupleState[]): { Reqdata: HostRecord[] } => ({
  Reqdata: states.map((state) =>
    keep(isTruthy, {
      Action: state.action,
      Force: true,
      VehicleNo1: state.vehicleNo,
      VehicleNo2: state.trailerNo,
      LoadingUnit1: hostUnit(state.loadingUnit1),
      LoadingUnit2: hostUnit(state.loadingUnit2),
    }),
  ),
});
