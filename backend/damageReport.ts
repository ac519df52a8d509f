interface CheckedObject {
  No?: string;
  RegistrationNo?: string;
  StatusList?: { Value?: string }[];
}

/** The result of a vehicle check, as the app sends it. */
export interface VehicleCheck {
  Value?: string;
  AddInfo?: {
    VehicleList?: CheckedObject[];
    LoadingUnitList?: CheckedObject[];
    /** The checked devices. */
    ItemList?: CheckedObject[];
  };
}

/** Status values that mean "no defect". */
const IN_ORDER = ['OK', 'KB'];

export const isDefect = ({ Value = '' }: { Value?: string }): boolean => !IN_ORDER.includes(Value);

/** Returns the last check of each vehicle, trailer or loading unit, and the damages that it contains. */
export function reportDamages(numbers: readonly string[], checks: readonly VehicleCheck[]) {
  const DamageStatusReport: Record<string, object[]> = {};
  const LastVehicleCheck: Record<string, VehicleCheck> = {};
  for (const check of checks) {
    const { VehicleList = [], LoadingUnitList = [] } = check.AddInfo ?? {};
    for (const { No = '', StatusList = [] } of [...VehicleList, ...LoadingUnitList]) {
      if (!numbers.includes(No)) continue;
      // If a check contains no states of damages, all its defects are reported as new damages.
      DamageStatusReport[No] = StatusList.filter(isDefect).map((defect) => ({
        DamageStatus: 'ADDED',
        ...defect,
      }));
      LastVehicleCheck[No] = check;
    }
  }
  return { DamageStatusReport, LastVehicleCheck };
}
