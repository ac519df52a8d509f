/*
 * Runs the repository mapper on small rule tables and compares the records it fills. The tests
 * share one mapper and one factory: the classes are set again before each test, and each test
 * brings its own rules through `use`, which replaces all earlier ones. Rules therefore have to be
 * set before the `map` calls that rely on them.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { Container } from './dependencyInjection';
import { ObjectFactory } from './objectFactory';
import { type MappingTable, RepositoryMapper } from './objectMapper';

class Stop {
  name = '';
  statuses: object[] = [];
}
class StopStatus {
  value = '';
}

const mapper = Container.get(RepositoryMapper);
const factory = Container.get(ObjectFactory);

/**
 * In a nested mapping, "root" is the record being filled at that level, here a status and not the
 * stop.
 */
const status = { setValues: { id: 'root.id', value: 'root.value' } };
const use = (...tables: (MappingTable | undefined)[]) => mapper.initialize(tables);

beforeEach(() => factory.initialize([{ Stop, Status: { tra: StopStatus } }, undefined]));

test('a value is copied to every path that its rule names', () => {
  use({
    stop: {
      setValues: {
        'Address.City': ['root.city', 'root.at.city'],
        'A.B': 'root.ab',
        None: 'root.none',
        X: 'root.x',
      },
      statics: { 'root.kind': 'stop' },
    },
  });
  // The member named "A.B" wins over B inside A, so ab becomes 1. The null is copied, while the
  // absent X leaves its default.
  const source = { Address: { City: 'Ulm' }, 'A.B': 1, A: { B: 2 }, None: null };
  expect(mapper.map(source, { none: 'default', x: 'default' }, 'stop')).toEqual({
    ...{ city: 'Ulm', at: { city: 'Ulm' }, ab: 1, none: null, x: 'default', kind: 'stop' },
  });
});

test('a package replaces a whole rule, and without a rule all members are copied', () => {
  use({ a: { setValues: { x: 'root.x', y: 'root.y' } } }, undefined, { a: { setValues: { y: 'root.z' } } });
  expect(mapper.map({ x: 1, y: 2 }, {}, 'a')).toEqual({ z: 2 });
  expect(mapper.map({ reg__id: 1, task__id: 2 }, {}, 'b', 'reg__')).toEqual({ id: 1 });
  expect(mapper.map(undefined, { kept: true }, 'a')).toEqual({ kept: true });
});

test('the elements of a list become records, even if they are side by side in one row', () => {
  const list = { dest: 'root.statuses', objectName: 'Status.tra', map: 'status' };
  use({
    status,
    nested: { subMapping: { ...list, source: 'List' } },
    flat: { subMapping: { ...list, sourcePropPrefix: 'stat#__' } },
  });
  const expected = [{ id: 1, value: 'OP' }, { value: '' }, { id: 3, value: '' }];
  // Index 001 is absent, so an empty element takes its place and the record from 002 stays third.
  // "status__id" also begins with "stat", but no three digits follow, so it is skipped.
  const row = { stat000__id: 1, stat000__value: 'OP', stat002__id: 3, status__id: 9 };
  for (const stop of [
    mapper.map({ List: [{ id: 1, value: 'OP' }, {}, { id: 3 }] }, new Stop(), 'nested'),
    mapper.map(row, new Stop(), 'flat'),
  ]) {
    expect(stop.statuses).toEqual(expected);
    expect(stop.statuses[1]).toBeInstanceOf(StopStatus);
  }
  expect(mapper.map({ List: 'none' }, new Stop(), 'nested').statuses).toEqual([]);
});

test('final steps run last and get the filled records', () => {
  const final = vi.fn();
  use({
    status,
    stop: {
      getObjects: [
        { name: 'stop', objectName: 'Stop' },
        { name: 'unknown', objectName: 'Unknown' },
      ],
      setValues: { name: 'stop.name' },
      subMapping: [
        { sourcePropPrefix: 'status__', dest: 'unknown', map: 'status' },
        { source: 'missing', dest: 'stop', map: 'status' },
        { source: 'status', dest: 'stop.missing', map: 'status' },
      ],
      final,
    },
  });
  const target = {};
  const source = { name: 'A', status__id: 7, status: {} };
  mapper.map(source, target, 'stop');
  // No class is called "Unknown", so a plain object takes its place and gets id 7. The other two
  // mappings change nothing: one finds no source, the other no target.
  const context = { root: target, stop: Object.assign(new Stop(), { name: 'A' }), unknown: { id: 7 } };
  expect(final).toHaveBeenCalledExactlyOnceWith(target, context, source, factory, mapper);
  expect(final.mock.contexts[0]).toEqual(context);
});
