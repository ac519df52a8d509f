/*
 * Describes the shared menu template with the main page entries.
 */
import type { Screen } from '../../../src/packages/vehicleCheck/testing/screen';

export default { template: 'modules/menu', settings: 'startup', settingsName: 'mainpage' } satisfies Screen;
