import { isSet, keep } from '../../core/fields';
import type { Driver } from '../data/driver';
import type { Vehicle } from '../data/vehicle';
import { toJsonColumn } from './jsonColumn';
import { archiveLists } from './mapping/registration';
import type { Repository } from './repository';

/** The fields that have no column of their own; they stand together in `json_obj`. */
export const jsonObjects = {
  _generateDriverJsonObj(driver: Driver): string | null {
    const { signature, preferredLanguage, driverLicenseCheck, tachoArchiveLog } = driver;
    const fields: Record<string, unknown> = {
      signature,
      preferredLanguage,
      driverLicenseCheckAppointment: driverLicenseCheck?.appointment,
      driverLicenseCheckSeverity: driverLicenseCheck?.severity,
    };
    for (const [name, [list]] of Object.entries(archiveLists)) fields[name] = tachoArchiveLog?.[list];
    return toJsonColumn(keep(isSet, fields));
  },

  _generateVehicleJsonObj({ vehicleExternalNo, fleets }: Vehicle): string | null {
    return toJsonColumn(keep(isSet, { vehicleExternalNo, fleets }));
  },
} satisfies ThisType<Repository>;
