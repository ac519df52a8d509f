import type { DateTime } from '../../core/date';
import { JSONProperty } from '../../core/json';
import { copied, copyOf } from './copy';
import { Registered } from './registered';
import type { Signer } from './signer';
import { TachoArchiveLog } from './tachoArchiveLog';

/** When the driver has to show the driving licence next. */
export class DriverLicenseCheck {
  severity?: string;
  @JSONProperty('DateTime') appointment?: DateTime;
}

export class Driver extends Registered {
  driverNo = '';
  driverCardNo = '';
  driverName1 = '';
  driverName2 = '';
  driverName3 = '';
  driverType = '';
  /** A `RegistrationType`. */
  registrationType = '';
  preferredLanguage = '';
  @JSONProperty(DriverLicenseCheck) driverLicenseCheck: DriverLicenseCheck | null = null;
  signature: Signer = { signerName: '', signerType: 'EMPLOYEE', signatureData: '' };
  /** Only set for the registered driver. Clones lack it. */
  @JSONProperty(TachoArchiveLog) tachoArchiveLog?: TachoArchiveLog;

  override clone(): this {
    const copy = copyOf(this, { signature: copied });
    copy.driverLicenseCheck = { ...this.driverLicenseCheck };
    return copy;
  }
}
