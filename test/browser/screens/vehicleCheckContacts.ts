/*
 * Describes the contacts page with one filled and one empty contact.
 */
import { observable } from 'knockout';
import type { Screen } from '../../../src/packages/vehicleCheck/testing/screen';

export default {
  template: 'modules/vehicleCheckContacts',
  members: {
    contacts: [
      { name: observable('Dispatch'), email: observable('dispatch@example.com') },
      { name: observable(''), email: observable('') },
    ],
    // Verification always fails, whatever the contacts contain.
    verifyContacts: () => false,
    // Adding and removing leave the list unchanged.
    addContact: () => undefined,
    removeContact: () => undefined,
  },
} satisfies Screen;
