import { RegistrationType, VehicleLogon } from '../utils/appConstants';

/** Which number is registered: the given one, one that an expression derives from it, or still the present one. */
type Source = 'given' | 'derived' | 'kept';
export interface LogonRule {
  vehicleNo: Source;
  vehicleRegNo: Source;
}

const { DRAVIK, DRAVIK_GPS, DRIVER, MANUALLY, MASTER_DATA, PRELOAD_DLG, PROCESS, TOURSTART_DLG } =
  RegistrationType;
/** The registration type if the vehicle was unregistered, or registered without a type. */
const NONE = '';
const dialogTypes = [
  MANUALLY,
  PRELOAD_DLG,
  TOURSTART_DLG,
  MASTER_DATA,
  DRAVIK_GPS,
  DRAVIK,
  PROCESS,
  NONE,
] as string[];

const both = (source: Source): LogonRule => ({ vehicleNo: source, vehicleRegNo: source });
const keptUnless = (isTaken: boolean): LogonRule => both(isTaken ? 'given' : 'kept');

const rules: Record<number, ((type: string) => LogonRule) | undefined> = {
  [VehicleLogon.CONFIG]: () => both('derived'),
  [VehicleLogon.DIALOG]: (type) => keptUnless(dialogTypes.includes(type)),
  [VehicleLogon.DRAVIK]: (type) => keptUnless(type === DRAVIK || type === NONE),
  [VehicleLogon.HYBRID_DRAVIK]: (type) => (type === DRIVER ? both('derived') : keptUnless(type === DRAVIK)),
};

/** Returns which number and plate are registered, by the mode of the settings and the registration type. */
export const getLogonRule = (mode: unknown, type: string): LogonRule =>
  rules[Number(mode)]?.(type) ?? {
    vehicleNo: 'given',
    vehicleRegNo: dialogTypes.includes(type) ? 'given' : 'kept',
  };
