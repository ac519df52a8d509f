/*
 * Describes the reminder page, which needs only its template.
 */
import type { Screen } from '../../../src/packages/vehicleCheck/testing/screen';

export default { template: 'modules/vehicleCheckReminder' } satisfies Screen;
