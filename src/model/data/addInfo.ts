import { JSONProperty } from '../../core/json';
import { cloned, copied, copyOf, deepCopied, isCloneable } from './copy';
import { GeoPosition } from './geoPosition';
import { LegitimationNo } from './legitimationNo';
import type { Signer } from './signer';

type Anonymous = Record<string, unknown>;

/** Copies anonymous data: clones records, copies plain data and leaves out falsy values. */
export function cloneAnonymous(source: Anonymous | null): Anonymous | null {
  if (!source) return source;
  const copy: Anonymous = {};
  for (const [name, value] of Object.entries(source)) {
    if (value) copy[name] = isCloneable(value) ? value.clone() : deepCopied(value);
  }
  return copy;
}

/**
 * Details that the device adds to a status: the signer, the position, and the mileage and consumption of the vehicle.
 */
export class AddInfo {
  dbId = 0;
  refId = '';
  signerName = '';
  signerType = '';
  signerAuthorizationCode = '';
  /** The signature as a picture. */
  signatureData = '';
  @JSONProperty(LegitimationNo) signerLegitimationNo: LegitimationNo | null = null;
  coSignerList: Signer[] = [];
  signerOfPackingExchange: Signer | null = null;
  @JSONProperty(GeoPosition) geoPos: GeoPosition | null = null;
  mileage: number | null = null;
  gpsTrackDistance: number | null = null;
  fuelConsumption: number | null = null;
  gasConsumption: number | null = null;
  fuelLevel: number | null = null;
  /** Anonymous data, by the key of its schema element. */
  anonymous: Anonymous | null = null;

  clone(): this {
    return copyOf(this, {
      signerLegitimationNo: cloned,
      coSignerList: copied,
      signerOfPackingExchange: copied,
      geoPos: cloned,
      anonymous: cloneAnonymous,
    });
  }
}
