/*
 * Keeps the current couples free of overlaps, so that no vehicle is listed twice on the same side.
 */
import type { VehicleCheckVm } from '../vehicleCheckVm';

/** Two vehicles that drive together. */
export interface VehicleCouple {
  vehicle1: unknown;
  vehicle2: unknown;
}

const overlap = (a: VehicleCouple, b: VehicleCouple): boolean =>
  a.vehicle1 === b.vehicle1 || a.vehicle2 === b.vehicle2;

export const couples = {
  addNewCouple(couple: VehicleCouple): void {
    if (!this.currentCoupleStates().some((other) => overlap(other, couple)))
      this.currentCoupleStates.push(couple);
  },

  removeCouple(couple: VehicleCouple): void {
    // Matching one side is enough: removing 1 and 3 also removes 1 and 2.
    this.currentCoupleStates.remove((other) => overlap(other, couple));
  },
} satisfies ThisType<VehicleCheckVm>;
