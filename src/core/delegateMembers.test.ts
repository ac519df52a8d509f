/*
 * Checks which members a class takes over from an injected service, and which calls pass through
 * the `run` callback.
 */
import { expect, test } from 'vitest';
import { type DelegatedMembers, type DelegatedNames, delegateMembers } from './delegateMembers';
import { Container, Inject, Service } from './dependencyInjection';

@Service()
class Tours {
  /**
   * A field is not on the prototype, so `count` is delegated as a getter instead of a function.
   */
  count = 1;

  add(...tours: string[]): number {
    this.count += tours.length;
    return this.count;
  }

  remove(): string {
    return 'by the service';
  }
}

interface Services {
  tours: Tours;
}

const delegatedMembers = {
  tours: ['count', 'remove', { addTours: 'add' }],
} as const satisfies DelegatedNames<Services>;

class Page {
  @Inject(() => Tours) readonly tours!: Tours;

  constructor() {
    Container.fillInjectionsOf(this);
  }

  remove(): string {
    return 'by the page';
  }
}

const results: unknown[] = [];
delegateMembers(Page, delegatedMembers, (call) => {
  const result = call();
  results.push(result);
  return result;
});

test('a class has members of its service, unless it has its own', () => {
  const page = new Page() as Page & DelegatedMembers<Services, typeof delegatedMembers>;
  expect([page.addTours('A', 'B'), page.count, page.remove()]).toEqual([3, 3, 'by the page']);
  // Only `addTours` went through the callback: `count` is just read, and `remove` is the page's
  // own.
  expect(results).toEqual([3]);
  // The service's function is looked up at each call, so a later replacement takes effect.
  page.tours.add = () => 7;
  expect(page.addTours()).toBe(7);
});
