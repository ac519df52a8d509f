/*
 * Keeps a list of names and e-mail addresses in persistent storage and offers a page to edit it.
 * The stored list is plain JSON, and `loadContacts` turns it into observables for the page, while
 * `saveContacts` turns them back. The flow loads before it shows the page, and saves only on
 * "next"; another way out drops the changes. `readContacts` reads the same list without the page.
 */
import { type Observable, observable, observableArray } from 'knockout';
import { parseOr } from '../../../core/json';
import type { ModuleDefinition } from '../../../core/workflowDefinition';
import { finalStep, functionSteps, links, viewStep } from '../../../core/workflowTable';
import type { BaseVm } from '../../../viewmodel/baseVm';

const KEY = 'vehicleCheckContacts';
const WORD = `[^\\s,;:'\`´"<>()@.]+`;
/** Matches one e-mail address, by the same rule as the input field. */
const EMAIL = new RegExp(`^\\s*${WORD}(\\.${WORD})*@${WORD}(\\.${WORD})+\\s*$`);

/**
 * Both fields are optional, because the data comes from storage and nothing checks the entries
 * there.
 */
interface StoredContact {
  name?: string;
  email?: string;
}

/**
 * The observables let the page change a contact in place, without replacing it in the list.
 */
interface Contact {
  name: Observable<string>;
  email: Observable<string>;
}

/** Returns the contacts who get the results of checks by e-mail, or none if the stored list cannot be read. */
export async function readContacts(viewmodel: BaseVm): Promise<StoredContact[]> {
  const contacts = parseOr<unknown>(await viewmodel.loadPersistantData(KEY), []);
  // Text can be valid JSON and still not be a list, such as `{}`. Callers use `map` on the result,
  // so they get an empty list then.
  return Array.isArray(contacts) ? contacts : [];
}

/**
 * The defaults serve a new blank row and also a stored entry that lacks a field.
 */
const createContact = (name = '', email = ''): Contact => ({
  name: observable(name),
  email: observable(email),
});

const makeContacts = (viewmodel: BaseVm) => {
  const contacts = observableArray<Contact>();
  // Leaves the driver a blank row to type in after an empty list was loaded or the last contact
  // was removed.
  const keepOne = () => {
    if (contacts().length === 0) contacts.push(createContact());
  };
  return {
    contacts,
    createContact,

    async loadContacts(): Promise<false> {
      contacts((await readContacts(viewmodel)).map(({ name, email }) => createContact(name, email)));
      keepOne();
      return false;
    },

    saveContacts(): Promise<void> {
      // Only the address is trimmed, because `EMAIL` accepts spaces around it. The name is stored
      // as typed.
      const stored = contacts().map(({ name, email }) => ({ name: name(), email: email().trim() }));
      return viewmodel.savePersistantData(KEY, JSON.stringify(stored));
    },

    addContact(): void {
      contacts.push(createContact());
    },

    removeContact(contact: Contact): void {
      contacts.remove(contact);
      keepOne();
    },

    // A blank row has no name, so a list that contains one is not valid.
    verifyContacts: () => contacts().every(({ name, email }) => !!name() && EMAIL.test(email())),
  };
};

/** The page with the contacts who get the results of checks by e-mail. */
export const vehicleCheckContacts: ModuleDefinition = {
  extendViewmodel: makeContacts,
  defineWorkflow: () => ({
    steps: [
      ...functionSteps<ReturnType<typeof makeContacts>>({
        loadContacts: (viewmodel) => viewmodel.loadContacts(),
        saveContacts: (viewmodel) => viewmodel.saveContacts(),
      }),
      viewStep('view', 'modules/vehicleCheckContacts', { omitPush: true }),
      viewStep('viewSaveError', 'modules/resultView', {
        omitPush: true,
        viewParams: {
          resultViewTitle: 'vehicleCheckContacts.title',
          resultViewText: 'vehicleCheckContacts.saveError',
        },
      }),
      finalStep,
    ],
    flow: links(
      ['start', 'every', 'loadContacts'],
      ['loadContacts', 'every', 'view'],
      ['view', 'next', 'saveContacts'],
      ['view', 'every', 'finish', 'prev'],
      ['saveContacts', 'error', 'viewSaveError'],
      ['viewSaveError', 'every', 'view'],
      ['saveContacts', 'every', 'finish', 'next'],
    ),
  }),
};
