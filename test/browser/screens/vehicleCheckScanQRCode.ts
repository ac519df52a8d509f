import type { Screen } from '../../../src/packages/vehicleCheck/testing/screen';

/** What it shows comes with a configuration. */
export default { template: 'modules/vehicleCheckScanQRCode', settings: 'vehicleCheck' } satisfies Screen;
