/*
 * Builds the record that registers a device with its vehicle, drivers and other items, or ends
 * that registration. Items without a number become null and are removed by the final keep. The
 * isActive flag adds the Active marks and also decides whether branches and the driver's name and
 * phone are sent.
 */
import { isPresent, isTruthy, keep } from '../../../core/fields';
import type { HostRecord } from '../../../core/objectSerializer';
import type { ComObject } from '../../data/comObject';
import type { GeoPosition } from '../../data/geoPosition';
import { hostGeoposition } from './geoposition';
import type { RequestContext } from './requestContext';

type Text = string | null;

/** A device and the items that are registered with it. Empty texts count as missing. */
export interface DeviceItems {
  uniqueDeviceId: string;
  deviceNo: string;
  vehicleNo?: Text;
  vehicleRegNo?: Text;
  vehicleSymbolicName?: Text;
  driverNo?: Text;
  driverName?: Text;
  driverPhone?: Text;
  coDriverNo?: Text;
  subcontractorNo?: Text;
  userName?: Text;
  comObj?: ComObject | null;
  position?: GeoPosition | null;
}

/**
 * The two branch flags work separately, so the branch can be sent for the driver, the co-driver,
 * both or neither.
 */
export interface DeviceRegistrationContext extends Pick<RequestContext, 'serializer' | 'deviceType'> {
  /** Prevents the back-end from opening a processing by itself. */
  deactivatesAutoOpen: boolean;
  /** Whether the driver is registered for the branch of the addressee. */
  driverForBranch: boolean;
  coDriverForBranch: boolean;
}

/** @param isActive false: the request ends the registration of the items */
export function deviceRegistrationRequest(
  time: string,
  items: DeviceItems,
  isActive: boolean,
  context: DeviceRegistrationContext,
): HostRecord {
  const { driverName, driverPhone, subcontractorNo, userName, position } = items;
  // When a registration ends, the Active member is absent rather than false.
  const active = isActive ? { Active: true } : {};
  // With isActive set, a number of 12 and no details gives No 12 and Active true. Without a number
  // the details are discarded too.
  const named = (No?: Text, details = {}) => (No ? { No, ...active, ...keep(isTruthy, details) } : null);
  // An invalid addressee counts as missing, which also leaves the drivers without branches.
  const comObj = items.comObj?.valid ? items.comObj : null;
  // Holds a list with the single branch or a falsy value, which named drops from the details.
  const Branches = isActive && comObj?.branch && [comObj.branch];
  const addInfo = { Driver: { Name: driverName ?? '', PhoneNo: driverPhone ?? '' } };
  return keep(isPresent, {
    Device: { No: items.deviceNo, UniqueNo: items.uniqueDeviceId, Type: context.deviceType, ...active },
    DateTime: time,
    Vehicle: named(items.vehicleNo, {
      RegistrationNo: items.vehicleRegNo,
      SymbolicName: items.vehicleSymbolicName,
    }),
    Driver: named(items.driverNo, { Branches: context.driverForBranch && Branches }),
    AddInfo: isActive && (driverName || driverPhone) ? addInfo : null,
    CoDriver: named(items.coDriverNo, { Branches: context.coDriverForBranch && Branches }),
    OmDeactivateAutoOpenProcessing: context.deactivatesAutoOpen,
    Subcontractor: subcontractorNo ? { Id: subcontractorNo, ...active } : null,
    User: userName ? { Name: userName } : null,
    ComObj: context.serializer.serialize(comObj, isActive ? 'ComObjectActive' : 'ComObject'),
    Geoposition: position ? hostGeoposition(position) : null,
  });
}
