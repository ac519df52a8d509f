/** A check that pages can show, without the services behind it. */
import { observable, observableArray } from 'knockout';
import type { Status, StatusObject } from '../../../application/checkCatalogue';
import { MdStatusVehicleCheck } from '../../../application/mdStatusVehicleCheck';
import { moment } from '../../../core/date';
import { Container } from '../../../core/dependencyInjection';
import { Image } from '../../../model/data/image';
import { VehicleCheckResult } from '../../../model/data/vehicleCheckResult';
import { VehicleCheckStatus } from '../../../model/data/vehicleCheckStatus';

const entriesOf = (node: { entries?: unknown }): Status[] =>
  Array.isArray(node.entries) ? (node.entries as Status[]) : [];

const find = (node: { entries?: unknown }, name: string): Status =>
  entriesOf(node).find((entry) => entry.name === name) as Status;

interface Damage {
  vehicle?: string;
  area: string;
  item: string;
  position?: string;
  damageStatus?: string;
  remark?: string;
  photos?: number;
}

/** The members of the check's view model that pages use. */
export function makeCheck(vehicles = ['truck'], damages: Damage[] = []) {
  const catalogue = Container.get(MdStatusVehicleCheck);
  const status = catalogue.getData(vehicles) as StatusObject[];
  for (const list of status[0].entries)
    for (const area of entriesOf(list))
      for (const item of entriesOf(area)) item.addInfos = [catalogue.getAddInfos(item)];

  /** What pages asked the check to do. */
  const calls: string[] = [];
  const log =
    (operation: string) =>
    (value?: string | Status): void => {
      calls.push(`${operation} ${typeof value === 'object' ? value.name : value}`);
    };
  const check = {
    calls,
    status,
    listTypes: { truck: 'truck', trailer: 'trailer' },
    vehicleTypeList: observableArray(vehicles),
    vehicleCheckType: observable('DEPARTURE_CHECK'),
    isLoadingCheck: observable(false),
    data: observable(new VehicleCheckResult()),
    activeData: observable<Status | undefined>(),
    previousActiveData: observable<Status | undefined>(),
    parentData: observable<Status | undefined>(),
    currentStatus: observable<object | undefined>(),
    statusRemark: observable(''),
    mileage: observable<number | string>(120000),
    operatingHours: observable('2350'),
    lastOperatingHours: observable('2410'),
    signerName: observable('Kim Berger'),
    coSignerName: observable(''),
    signature: observable(''),
    coSignature: observable(''),
    signatureLength: observable(0),
    coSignatureLength: observable(0),
    _statusFlag: observable('OK'),
    _statusOkFlag: observable(true),
    _statusHokFlag: observable(false),
    _statusNokFlag: observable(false),
    unregisteredVehicle: observable({ vehicleNo: 'AB-CD 123', vehicleSubType: 'Tractor unit' }),
    addAddInfos: log('addAddInfos'),
    setVehicleType: log('setVehicleType'),
    setActiveEntry: log('setActiveEntry'),
    setParentData: log('setParentData'),
    switchReasonCode: log('switchReasonCode'),
    switchStatusOkFlag: log('switchStatusOkFlag'),
    switchStatusHokFlag: log('switchStatusHokFlag'),
    switchStatusNokFlag: log('switchStatusNokFlag'),
    resetSignature: log('resetSignature'),
    resetCoSignature: log('resetCoSignature'),
    switchStatusFlag: (value: string) => check._statusFlag(value),
    getResultStatus: () => (find(find(status[0], vehicles[0]), 'resultStatus').entries as never)['.status'],
    checkResultListVisible: () => check.data().vehicleTypeList().length > 0,

    area: (name: string, vehicle = 'truck') => find(find(status[0], vehicle), name),

    record({
      vehicle = 'truck',
      position,
      damageStatus = 'ADDED',
      remark = '',
      photos = 0,
      ...names
    }: Damage) {
      const area = check.area(names.area, vehicle);
      const item = find(area, names.item);
      const entry = position ? find(item.addInfos?.[0] ?? {}, position) : item;
      for (const { meta } of [area, item, entry]) {
        meta?.checked(true);
        meta?.damageStatus(damageStatus);
      }
      entry.meta?.remark(!!remark);
      entry.meta?.image(photos > 0);

      const fields = item.entries as Record<string, unknown>;
      const recorded = new VehicleCheckStatus(moment(), `${fields['.status']}`, '', fields, damageStatus);
      if (position)
        recorded.reasonCode = [
          { code: `${entry['.codeElement']}`, damageStatus: observable<string | undefined>(damageStatus) },
        ];
      recorded.remark = remark;
      recorded.image = Array.from({ length: photos }, () => new Image());
      check.data().createNewVehicleType(vehicle).status.push(recorded);
      return recorded;
    },
  };
  for (const damage of damages) check.record(damage);
  return check;
}
