/*
 * Checks what the clones of several record classes copy, share or set anew, and how some records
 * are read from and written to JSON. A shared member must be the same object in source and clone
 * (`toBe`), while a copied one must be a different object (`not.toBe`). Tests about the present
 * time use a fake clock, which the hook below removes after each test.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { moment } from '../../core/date';
import { fromJSON, toJSON } from '../../core/json';
import { AddInfo } from './addInfo';
import { AdditionalText } from './additionalText';
import { ComObject } from './comObject';
import { Image } from './image';
import { cloneKeyValuePairs } from './keyValuePairs';
import { OpeningHours } from './openingHours';
import { PackingAccountTransactionHost } from './packingAccountTransactionHost';
import { Registration } from './registrationRecord';
import { SatisfactionRating } from './satisfactionRating';
import { Vehicle } from './vehicle';

afterEach(() => {
  // Otherwise a clock set by one test would still be in force for later tests that call
  // `moment()`.
  vi.useRealTimers();
});

test('a cloned registration copies the vehicles and shares the addressee', () => {
  const source = new Registration();
  source.comObj = new ComObject({ tourNo: '1' });
  source._trailerList.push(new Vehicle());
  source.vehicle.fromTime = moment();
  const clone = source.clone();
  expect(clone.comObj).toBe(source.comObj);
  expect(clone.vehicle).not.toBe(source.vehicle);
  // The time was set on the source's vehicle only, and the clone's vehicle must not take it over.
  expect(clone.vehicle.fromTime).toBeUndefined();
  expect(clone._trailerList()[0]).not.toBe(source._trailerList()[0]);
  // `removeAll` empties the array in place, so the source would lose its vehicle too if both lists
  // held the same array.
  clone._trailerList.removeAll();
  expect(source._trailerList()).toHaveLength(1);
});

test('the clone of a picture without a time keeps the time at which it was cloned', () => {
  vi.useFakeTimers({ now: 1000 });
  const clone = new Image().clone();
  // The clock moves on between cloning and reading. A clone without a stored time would give 5000
  // here, as the new picture does.
  vi.setSystemTime(5000);
  expect([clone.datetime.valueOf(), new Image().datetime.valueOf()]).toEqual([1000, 5000]);
});

test('a cloned booking gets the present time', () => {
  vi.useFakeTimers({ now: 1000 });
  const source = new PackingAccountTransactionHost();
  source.signers = [];
  vi.setSystemTime(61_000);
  const clone = source.clone();
  expect([source.timestamp.valueOf(), clone.timestamp.valueOf()]).toEqual([1000, 61_000]);
  expect(clone.signers).toBe(source.signers);
});

test('cloned key-value pairs copy amounts and pictures, and share other values', () => {
  // The photo needs a time of its own: without one, its clone would get the time of cloning, and
  // the comparison of source and clone could fail.
  const photo = Object.assign(new Image(), { datetime: moment() });
  const source = {
    price: { type: 'amount', value: { amount: 1 } },
    photos: { type: 'imageList', value: [photo] },
    noPhotos: { type: 'imageList' },
    other: { type: 'custom', value: {} },
    none: null,
  };
  const clone = cloneKeyValuePairs(source);
  // This also covers the entries without a value: an image list that lacks one, and a key that
  // holds null.
  expect(clone).toEqual(source);
  expect(clone.price?.value).not.toBe(source.price.value);
  expect(clone.photos?.value[0]).not.toBe(photo);
  expect(clone.other?.value).toBe(source.other.value);
});

test('anonymous data is cloned without its empty members', () => {
  const source = Object.assign(new AddInfo(), {
    anonymous: { a: 0, b: { x: 1 }, c: new ComObject({ branch: '1' }), list: [{ x: 1 }] },
  });
  const clone = source.clone();
  // The 0 counts as empty, so `a` is dropped.
  expect(clone.anonymous).toEqual({ b: { x: 1 }, c: source.anonymous.c, list: [{ x: 1 }] });
  expect((clone.anonymous!.list as object[])[0]).not.toBe(source.anonymous.list[0]);
  expect(clone.anonymous?.b).not.toBe(source.anonymous.b);
  // `toEqual` ignores classes, so the class needs its own check.
  expect(clone.anonymous?.c).toBeInstanceOf(ComObject);
  expect(clone.signerLegitimationNo).toBeNull();
});

test('an additional text is stored without the task that it is about', () => {
  const text = new AdditionalText();
  // The text and its task refer to each other. Plain JSON conversion would throw on such a cycle,
  // so `parent` has to be left out, whereas a clone keeps it.
  text.parent = { additionalTextList: [text] };
  expect(JSON.parse(toJSON(text))).not.toHaveProperty('parent');
  expect(text.clone().parent).toBe(text.parent);
});

test('opening hours without an afternoon are read from JSON without one', () => {
  // Both notations are accepted, a time of day and an ISO 8601 duration. A null `from2` and an
  // absent `to2` both end up as null.
  const hours = fromJSON('{"from1":"08:00","to1":"PT12H","from2":null}', OpeningHours);
  expect([hours.from1?.asHours(), hours.to1?.asHours(), hours.from2, hours.to2]).toEqual([8, 12, null, null]);
});

test('a survey question without flags demands neither a remark nor a photo', () => {
  const rating = fromJSON('{"code":"1","flags":null}', SatisfactionRating);
  rating.calcEditState();
  expect([rating.editStateRemark, rating.editStateImage]).toEqual(['no', 'no']);
});

test('an empty remark of a rating counts as missing', () => {
  const rating = Object.assign(new SatisfactionRating(), {
    flags: { remark: { acquire: 'mandatory' } },
    remark: 'kind',
  });
  expect(rating.editStateRemark).toBe('acquired');
  rating.remark = '';
  // The empty text is stored as null but still read as an empty text.
  expect([rating.remark, rating._remark, rating.editStateRemark]).toEqual(['', null, 'mandatory']);
});
