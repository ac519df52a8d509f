/*
 * Describes the licence page, which needs only its template.
 */
import type { Screen } from '../../../src/packages/vehicleCheck/testing/screen';

export default { template: 'modules/licenseInfo' } satisfies Screen;
