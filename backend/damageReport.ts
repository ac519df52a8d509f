interface CheckedObject {
  No?: string;
  RegistrationNo?: string;
  StatusList?: { Value?: string; AddInfo?: { ReasonCodeList?: unknown[] } }[];
}

/** The result of a vehicle check as the app sends it. */
export interface VehicleCheck {
  Value?: string;
  AddInfo?: {
    VehicleList?: CheckedObject[];
    LoadingUnitList?: CheckedObject[];
    /** Devices. */
    ItemList?: CheckedObject[];
  };
}

/** The last check of each vehicle, trailer or loading unit, and the damages that it found. */
export function reportDamages(numbers: readonly string[], checks: readonly VehicleCheck[]) {
  const DamageStatusReport: Record<string, object[]> = {};
  const LastVehicleCheck: Record<string, VehicleCheck> = {};
  for (const check of checks) {
    const { VehicleList = [], LoadingUnitList = [] } = check.AddInfo ?? {};
    for (const { No = '', StatusList = [] } of [...VehicleList, ...LoadingUnitList]) {
      if (!numbers.includes(No)) continue;
      DamageStatusReport[No] = StatusList.filter(({ AddInfo }) => AddInfo?.ReasonCodeList?.length);
      LastVehicleCheck[No] = check;
    }
  }
  return { DamageStatusReport, LastVehicleCheck };
}
