/*
 * Checks that injection and typed properties work together in one class.
 */
import { expect, test } from 'vitest';
import { defineProperty } from './defineProps';
import { Container, Inject, Service } from './dependencyInjection';

test('a service gets its injected member, and a declared typed property is not shadowed by a field', () => {
  @Service()
  class Log {
    lines: string[] = [];
  }
  class Screen {
    @Inject(() => Log) readonly log!: Log;
    @defineProperty('Int') count!: number;
    constructor() {
      Container.fillInjectionsOf(this);
    }
  }
  const screen = new Screen();
  expect(screen.log).toBe(Container.get(Log));
  // A field created by the declaration would hide the accessor on the prototype, and `count` would
  // be undefined instead of 0.
  expect(screen.count).toBe(0);
  // The setter parses the leading digits, so 12 is stored.
  screen.count = '12abc' as unknown as number;
  expect(screen.count).toBe(12);
});
