/*
 * Builds a vehicle check filled with fixed values, so that pages can be tried out with known data.
 * Each damage is looked up in the catalogue of the check by its path, turned into a status and
 * added to the defects of its vehicle. The returned object is the check itself, extended by
 * helpers that add further damages and find areas.
 */
import { moment } from '../../../core/date';
import type { Status } from '../../../masterData/checkCatalogue';
import { Image } from '../../../model/data/image';
import { Vehicle } from '../../../model/data/vehicle';
import type { VehicleCheckStatus } from '../../../model/data/vehicleCheckStatus';
import { fieldsOf } from '../../../viewmodel/check/checkTree';
import { restoreStatus } from '../../../viewmodel/vehicleCheck/damageReport';
import { nodesAt, startCheck } from '../../../viewmodel/vehicleCheck/testing/startCheck';

interface Damage {
  vehicle?: string;
  area: string;
  item: string;
  position?: string;
  damageStatus?: string;
  remark?: string;
  /**
   * How many empty images the damage gets; none if left out.
   */
  photos?: number;
}

/** Creates a check with these damages. Pages can show it, although the services of the app are missing. */
export function makeCheck(vehicles = ['truck'], damages: Damage[] = []) {
  const { check } = startCheck();
  check.vehicleTypeList(vehicles);
  check.mileage(120000);
  check.operatingHours('2350');
  check.lastOperatingHours('2410');
  check.signerName('Kim Berger');
  check.unregisteredVehicle(
    Object.assign(new Vehicle(), { vehicleNo: 'AB-CD 123', vehicleSubType: 'Tractor unit' }),
  );

  const record = ({ vehicle = 'truck', photos = 0, damageStatus = 'ADDED', ...damage }: Damage) => {
    // Missing parts are dropped: area "a" and item "b" without a position give "truck/a/b".
    const path = [vehicle, damage.area, damage.item, damage.position].filter(Boolean).join('/');
    // Without a position in the path, `position` must be empty, since the reason below is then
    // left out.
    const { item, position } = nodesAt(check, path);
    const status: VehicleCheckStatus = restoreStatus({
      value: `${fieldsOf(item)['.status']}`,
      datetime: moment(),
      damageStatus,
      reason: position && { code: `${position['.codeElement']}` },
      remark: damage.remark,
      images: Array.from({ length: photos }, () => new Image()),
    });
    // The defects are kept by vehicle, so the name has to be the one that begins the path.
    check._defects.addMissing(vehicle, [status]);
    return status;
  };
  for (const damage of damages) record(damage);
  const area = (name: string, vehicle = 'truck'): Status => nodesAt(check, `${vehicle}/${name}`).area;
  return Object.assign(check, { record, area });
}
