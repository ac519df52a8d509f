/*
 * Describes the support page with an empty, observable message.
 */
import { observable } from 'knockout';
import type { Screen } from '../../../src/packages/vehicleCheck/testing/screen';

export default {
  template: 'modules/contactSupport',
  members: { supportMessage: observable('') },
} satisfies Screen;
