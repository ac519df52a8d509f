/*
 * Describes the shared menu template with the language settings.
 */
import type { Screen } from '../../../src/packages/vehicleCheck/testing/screen';

export default { template: 'modules/menu', settings: 'language', settingsName: 'language' } satisfies Screen;
