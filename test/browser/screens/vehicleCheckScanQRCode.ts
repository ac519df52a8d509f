import type { Screen } from '../../../src/packages/vehicleCheck/testing/screen';

/** This page is empty, because its content is defined by a configuration. */
export default { template: 'modules/vehicleCheckScanQRCode', settings: 'vehicleCheck' } satisfies Screen;
