/*
 * Describes the abort confirmation, which needs nothing besides its template.
 */
import type { Screen } from '../../../src/packages/vehicleCheck/testing/screen';

export default { template: 'modules/confirmAbort' } satisfies Screen;
