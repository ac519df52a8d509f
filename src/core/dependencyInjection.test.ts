import { expect, test } from 'vitest';
import {
  Container,
  Inject,
  RecursiveDependencyError,
  Service,
  UnknownServiceError,
} from './dependencyInjection';

@Service()
class Log {}

class Base {
  @Inject(() => Log) readonly baseLog!: Log;
}

class Derived extends Base {
  @Inject(() => Log) readonly ownLog!: Log;
  constructor() {
    super();
    Container.fillInjectionsOf(this);
  }
}

test('an object gets its injected members, those of its base class first, and all get the same instance', () => {
  const { baseLog, ownLog } = new Derived();
  expect(baseLog).toBeInstanceOf(Log);
  expect(ownLog).toBe(baseLog);
  expect(Container.get(Log)).toBe(baseLog);
  expect(Container.getInjectionsOf(Derived).map(({ propName }) => propName)).toEqual(['baseLog', 'ownLog']);
});

class Unmarked {
  @Inject(() => Log) readonly log!: Log;
}

@Service()
class Middle {
  @Inject(() => Unmarked) readonly c!: Unmarked;
  constructor() {
    Container.fillInjectionsOf(this);
  }
}

class Outer {
  @Inject(() => Middle) readonly b!: Middle;
  constructor() {
    Container.fillInjectionsOf(this);
  }
}

test('the error for a class that is no service names all classes that have requested it', () => {
  expect(() => new Outer()).toThrow(UnknownServiceError);
  expect(() => new Outer()).toThrow(
    "Unknown service: 'Unmarked'\nrequested by Middle (name 'c')\nrequested by Outer (name 'b')",
  );
});

@Service()
class Chicken {
  @Inject(() => Egg) readonly egg!: Egg;
  constructor() {
    Container.fillInjectionsOf(this);
  }
}

@Service()
class Egg {
  @Inject(() => Chicken) readonly chicken!: Chicken;
  constructor() {
    Container.fillInjectionsOf(this);
  }
}

test('services that need each other to be created throw an error that names them', () => {
  expect(() => Container.get(Egg)).toThrow(RecursiveDependencyError);
  expect(() => Container.get(Egg)).toThrow(
    "Circular service dependency detected: 'Egg'\nrequested by Chicken (name 'egg')\nrequested by Egg (name 'chicken')",
  );
});

test('a service whose constructor failed is created by the next request', () => {
  let ready = false;
  @Service()
  class Late {
    constructor() {
      if (!ready) throw new Error('not yet');
    }
  }
  expect(() => Container.get(Late)).toThrow('not yet');
  ready = true;
  expect(Container.get(Late)).toBeInstanceOf(Late);
});

abstract class Clock {
  abstract now(): number;
}

class Reader {
  @Inject(() => Clock) readonly clock!: Clock;
  constructor() {
    Container.fillInjectionsOf(this);
  }
}

test('a contract returns the service that was provided for it, which is created at the first request', () => {
  expect(() => new Reader()).toThrow("Unknown service: 'Clock'\nrequested by Reader (name 'clock')");
  let made = 0;
  Container.provide(Clock, () => ({ now: () => ++made }));
  expect(made).toBe(0);
  expect([new Reader().clock.now(), new Reader().clock.now()]).toEqual([1, 2]);
});
