/*
 * Checks the rules of `mayContinue` as a table. Each row overrides some facts of `open`, the state
 * in which a mandatory signature is still missing, and states whether the driver may leave. The
 * override is shallow, so a row has to replace nested values such as `checkboxes` as a whole.
 * Neighbouring rows often differ in one fact, which shows what tips the decision.
 */
import { expect, test } from 'vitest';
import { mayContinue, type SignatureFacts } from './mayContinue';

/**
 * `isRequested` and `isOptional` ignore `items`, so three consignments with zeros elsewhere
 * request nothing.
 */
const none = { items: 3, no: 0, optional: 0, call: 0, mandatory: 0 };
const mandatory = { ...none, mandatory: 3 };
/**
 * Counts as requested and as optional, while `mandatory` is only requested.
 */
const optional = { ...none, optional: 3 };
const noCheckboxes = {
  receipt: false,
  refused: false,
  deposit: false,
  noCustomer: false,
  packingNote: false,
};
/**
 * Returns all five checkboxes, because the spread in the test would otherwise drop the unticked
 * ones.
 */
const ticked = (checkbox: keyof typeof noCheckboxes) => ({
  checkboxes: { ...noCheckboxes, [checkbox]: true },
});

/** The customer has to sign, and has not signed yet. */
const open: SignatureFacts = {
  isValid: true,
  signature: mandatory,
  signer: mandatory,
  signatureLength: 0,
  isFieldHidden: false,
  isRatingAsked: false,
  isRatingDone: false,
  isOnECMR: false,
  checkboxes: noCheckboxes,
};
const invalid = { isValid: false };
/**
 * The first length that counts, since the limit of 10 is itself excluded.
 */
const signed = { signatureLength: 11 };

/**
 * A name that is not valid blocks signing, refusing and skipping, but not the rows where nobody is
 * there, goods are left or the name is waived.
 */
const cases: [name: string, facts: Partial<SignatureFacts>, expected: boolean][] = [
  ['a signature is missing', {}, false],
  ['a touch is no signature', { signatureLength: 10 }, false],
  ['signed', signed, true],
  ['signed, with a name that cannot be', { ...signed, ...invalid }, false],
  ['signed on the shipping note', ticked('receipt'), true],
  ['refused', ticked('refused'), true],
  ['refused, with a name that cannot be', { ...ticked('refused'), ...invalid }, false],
  ['nobody there, and no name', { ...ticked('noCustomer'), ...invalid }, true],
  ['left where it is allowed', { ...ticked('deposit'), ...invalid }, true],
  ['the signature can be left out', { signature: optional }, true],
  ['only a name is wanted', { signature: none, signer: optional, ...invalid }, true],
  ['no field, since nothing is to be signed', { isFieldHidden: true }, true],
  ['no field, since the rating comes first', { isFieldHidden: true, isRatingAsked: true }, false],
  ['rated, and signed electronically', { isRatingAsked: true, isRatingDone: true, isOnECMR: true }, true],
  ['skipped', { isSkipping: true }, true],
  ['skipped, with a name that cannot be', { isSkipping: true, ...invalid }, false],
  ['the screen wants no signature', { signatureMode: 'none' }, true],
  ['the screen wants one', { signatureMode: 'mandatory' }, false],
  ['the screen wants one, but no name', { signerMode: 'optional', ...signed, ...invalid }, true],
  ['a packing note without a signature', { isPackingNote: true, isFieldHidden: true }, false],
  ['a packing note that is signed on paper', { isPackingNote: true, ...ticked('packingNote') }, true],
  ['flags count first: the shipping note alone does not', { usesFlags: true, ...ticked('receipt') }, false],
  ['flags count first: refused', { usesFlags: true, ...ticked('refused') }, true],
  ['flags count first: signed', { usesFlags: true, ...signed }, true],
];

test.each(cases)('whether the driver may leave the signature screen: %s', (_name, facts, expected) => {
  expect(mayContinue({ ...open, ...facts })).toBe(expected);
});
