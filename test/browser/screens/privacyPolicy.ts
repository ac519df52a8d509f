/*
 * Describes the privacy policy page with its menu settings.
 */
import type { Screen } from '../../../src/packages/vehicleCheck/testing/screen';

export default { template: 'modules/privacyPolicy', settings: 'privacyPolicyMenu' } satisfies Screen;
