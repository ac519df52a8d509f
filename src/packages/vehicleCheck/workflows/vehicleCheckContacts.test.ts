/*
 * Checks that the input field and the contacts page agree on what an e-mail address is, and that
 * saving trims it. A typed address first goes through the keyboard check, then becomes the second
 * contact of a list that is verified, saved and read back from a plain object.
 */
import { expect, test } from 'vitest';
import { InputProcessor } from '../../../masterData/inputProcessor';
import type { BaseVm } from '../../../viewmodel/baseVm';
import { vehicleCheckContacts } from './vehicleCheckContacts';

/**
 * Shared by all cases, which is fine because a case saves the list again before it reads it.
 */
const stored: Record<string, string> = {};
/**
 * Only saving is provided, because the test does not call `loadContacts`, which would also need
 * `loadPersistantData`.
 */
const parent = {
  savePersistantData: async (name: string, text: string) => {
    stored[name] = text;
  },
} as BaseVm;
const screen = vehicleCheckContacts.extendViewmodel!(parent, {}) as {
  contacts(contacts: object[]): void;
  createContact(name: string, email: string): object;
  verifyContacts(): boolean;
  saveContacts(): Promise<void>;
};

test.each([
  ['max.muster-1+lorry@mail.firma.de', true],
  ['müller@fünf.example', true],
  [' max@firma.de ', true],
  ['max muster@firma.de', false],
  ['max@firma.de.', false],
  ['max@.firma.de', false],
  ['max@firma', false],
  ['max..muster@firma.de', false],
  ['Max<max@firma.de>', false],
  ['max@firma.de, eva@firma.de', false],
  ['max@firma.de eva@firma.de', false],
  ['max@firma.deeva@firma.de', false],
  ['max@firma.de;', false],
])('"%s" is accepted as an e-mail address: %s', async (typed, isAddress) => {
  const processor = new InputProcessor();
  await processor.initialize();
  const field = processor.checkKeyboardInput(typed, 'email', undefined, true);
  // An invalid address stays as it was typed.
  expect([field.valid, field.filtered.trim()]).toEqual([isAddress, typed.trim()]);
  // The first contact is valid, so the result of `verifyContacts` depends on the typed address
  // alone.
  screen.contacts([screen.createContact('Eva', 'eva@firma.de'), screen.createContact('Max', typed)]);
  expect(screen.verifyContacts()).toBe(isAddress);
  // Saving does not verify, so a refused address is stored too, trimmed but otherwise unchanged.
  await screen.saveContacts();
  expect(JSON.parse(stored.vehicleCheckContacts)).toEqual([
    { name: 'Eva', email: 'eva@firma.de' },
    { name: 'Max', email: typed.trim() },
  ]);
});
