import { type MappingTable, toRecord } from '../../../core/objectMapper';
import type { ComObject } from '../../data/comObject';
import { type HostFields, hostFields } from '../hostFields';

/** Parts of an addressee that are both received and sent. */
export const comObjectFields: HostFields<ComObject> = {
  ...hostFields<ComObject>('branch', 'deviceId'),
  DriverId: 'driverNo',
  Subcontractor: 'subcontractor',
  Tour: 'tourNo',
  VehicleId: 'vehicleNo',
  ...hostFields<ComObject>('label', 'inventoryHubAddressId'),
};

export const registrationMappings: MappingTable = {
  /** The origin of a status or a message: who entered it. */
  registration: {
    setValues: toRecord({
      DeviceId: 'deviceId',
      VehicleId: 'vehicle.vehicleNo',
      DriverId: 'driver.driverNo',
      Subcontractor: 'subcontractor.subcontractorNo',
      Branch: 'branch',
      Tour: 'tourNo',
      OrderPlanningSystem: 'orderPlanningSystem',
      User: 'user.userName',
      ExternalId: 'externalNo',
    }),
    subMapping: { source: 'ComObj', dest: 'root.comObj', map: 'comObject' },
  },
  comObject: {
    setValues: toRecord({
      ...comObjectFields,
      ...hostFields<ComObject>('active', 'comId', 'hubId', 'orderPlanningSystem', 'department'),
      'StoragePoint.No': 'storagePoint',
      'StoragePoint.Type': 'storagePointType',
      'StorageArea.No': 'storageArea',
      'StorageArea.Type': 'storageAreaType',
    }),
    /** The id and the validity of an addressee are derived from its parts. The back-end's values are ignored. */
    final(comObj: ComObject) {
      comObj.fromPlainObject({ ...comObj });
    },
  },
  vehicle: {
    setValues: toRecord({
      No: 'vehicleNo',
      Type: 'vehicleType',
      RegistrationNo: 'vehicleRegNo',
      IdentificationNo: 'vehicleIdentNo',
      SymbolicName: 'vehicleSymbolicName',
    }),
  },
  driver: {
    setValues: toRecord({
      No: 'driverNo',
      Type: 'driverType',
      'Address.Name1': 'driverName1',
      'Address.Name2': 'driverName2',
      'Address.Name3': 'driverName3',
      CardNo: 'driverCardNo',
    }),
  },
};
