import { hasEntries, isNotEmpty, isTruthy, keep } from '../../../core/fields';
import type { HostRecord } from '../../../core/objectSerializer';
import type { LoadingUnit } from '../../data/loadingUnit';
import type { LoadingUnitSet } from '../../data/loadingUnitSet';
import type { Registration } from '../../data/registrationRecord';
import { hostGeoposition } from './geoposition';
import { hostKeyValuePairs } from './hostKeyValuePairs';
import { hostOrigin } from './hostOrigin';
import { hostImage } from './images';
import type { RequestContext } from './requestContext';

const hostTasks = (ids: readonly string[]): HostRecord[] => ids.map((TaskId) => ({ TaskId }));

function hostOwner({ owner }: LoadingUnit, { serializer }: RequestContext): HostRecord | null {
  if (!owner?.branch) return null;
  return {
    Branch: owner.branch,
    ...(owner.addr?.id && { Address: serializer.serialize(owner.addr, 'Address') }),
  };
}

function hostLocation(unit: LoadingUnit, { serializer }: RequestContext): HostRecord {
  const { addr, addrId, geoPos, parkingPosition } = unit;
  const address = addr ? serializer.serialize(addr, 'Address') : keep(isTruthy, { Id: addrId });
  return {
    ...((addr || addrId || geoPos) && {
      Address: { ...address, ...(geoPos && { Geoposition: hostGeoposition(geoPos) }) },
    }),
    ...keep(isTruthy, { ParkingPosition: parkingPosition }),
  };
}

const hostStatusInfo = (unit: LoadingUnit, registration: Registration, context: RequestContext) => ({
  Origin: hostOrigin(registration, context),
  ...keep(isTruthy, { Remark: unit.remark, Owner: hostOwner(unit, context) }),
  ...keep(isNotEmpty, {
    ProcessElementList: hostTasks(unit.taskIdsPro),
    JobElementList: hostTasks(unit.taskIdsJob),
    // The back-end expects this file type here, whatever the format of the picture is.
    ImageList: unit.images.map((image) => ({ ...hostImage(image), FileType: 'JPG' })),
    KeyValuePairs: hostKeyValuePairs(unit.keyValuePairs),
  }),
  ...keep(hasEntries, { Location: hostLocation(unit, context) }),
  ...(isTruthy(unit.action) && { Action: { Value: unit.action } }),
  ...(unit.infoText && { InfoTextElementList: [{ No: unit.infoText }] }),
  ...keep(isTruthy, { Position: unit.swapBodyPosition, ResetKeyValuePairs: unit.resetKeyValuePairs }),
});

export const loadingUnitRequest = (
  { loadingUnits }: LoadingUnitSet,
  registration: Registration,
  context: RequestContext,
): { Reqdata: HostRecord } => ({
  Reqdata: {
    LoadingUnitElementList: loadingUnits().map((unit) => ({
      No: unit.equipmentId,
      Type: unit.truckType,
      StatusElement: {
        Value: unit.currentStatus,
        DateTime: unit.dateTime.toISOString(),
        Checkpoint: unit.checkpoint,
        AddInfo: hostStatusInfo(unit, registration, context),
      },
    })),
  },
});
