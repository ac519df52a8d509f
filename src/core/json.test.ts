/*
 * Writes records to JSON and builds them again, with nested classes, lists, inherited members and
 * observables. The classes below declare the member types that are looked up while a record is
 * built.
 */
import { observableArray } from 'knockout';
import { expect, test } from 'vitest';
import { defineProperty } from './defineProps';
import { fromJSON, fromJSONObject, JSONProperty, toJSON } from './json';

class Code {
  value = '';
  /**
   * Called instead of copying the members one by one, with the member's name as the key: `code: {
   * v: 'x' }` gives 'code:x'.
   */
  fromJSON(key: string, source: { v: string }) {
    this.value = `${key}:${source.v}`;
  }
}

class Part {
  @defineProperty('Int') id!: number;
  @defineProperty('DateTime') seen!: unknown;
  @JSONProperty(Code) code: Code | null = new Code();
  note = 'none';
}

class Check {
  @JSONProperty([Part]) parts: (Part | null)[] = [];
}

class DerivedCheck extends Check {
  @JSONProperty([Part]) readonly damaged = observableArray<Part>();
}

test('a stored record is read with the same values', () => {
  const check = new Check();
  const part = new Part();
  part.id = 5;
  part.seen = '2024-05-01T12:00:00Z';
  // Null differs from the default `new Code()`, so the test would notice if a stored null were
  // skipped.
  part.code = null;
  check.parts = [part, null];
  const text = toJSON(check);
  expect(JSON.parse(text)).toEqual({
    parts: [{ _id: 5, _seen: '2024-05-01T12:00:00.000Z', code: null, note: 'none' }, null],
  });
  const restored = fromJSON(text, Check);
  expect(restored.parts[0]).toBeInstanceOf(Part);
  expect(restored.parts[0]?.id).toBe(5);
  expect(toJSON(restored)).toBe(text);
});

test('members become objects of their class, even if they are inherited or in observables', () => {
  // The undefined note leaves the default 'none', `id` turns '7' into 7, and `parts` gets its type
  // from the parent class.
  const check = fromJSONObject(
    { parts: [{ code: { v: 'x' }, note: undefined }], damaged: [{ id: '7' }], extra: 1 },
    DerivedCheck,
  );
  expect(check.parts[0]).toMatchObject({ code: { value: 'code:x' }, note: 'none' });
  expect(check.damaged()[0].id).toBe(7);
  expect(check).toHaveProperty('extra', 1);
});

test('a record with a member of the wrong type cannot be read', () => {
  expect(() => fromJSONObject({ parts: {} }, Check)).toThrow('Type mismatch; Expected array but got object');
  expect(() => fromJSONObject({ parts: [{ code: 'x' }] }, Check)).toThrow(
    'Type mismatch; Expected object but got string',
  );
});
