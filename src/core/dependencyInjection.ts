/**
 * The registry of single-instance services.
 *
 * A class marked `@Service()` is created on its first request. A member marked `@Inject(() => Type)` is set when
 * the constructor of its object calls `Container.fillInjectionsOf(this)`, which every class with injected members
 * does first of all.
 */

// biome-ignore lint/suspicious/noExplicitAny: any constructor may be a service or own injected members
export type Class<T = unknown> = abstract new (...args: any[]) => T;
type ServiceClass<T = unknown> = abstract new () => T;

interface ServiceEntry {
  readonly create: () => unknown;
  instance?: unknown;
  evaluating: boolean;
}

interface Injection {
  readonly propName: string;
  readonly propType: ServiceClass;
}

export class DiError extends Error {
  override readonly name: string = 'DiError';

  requestedBy(className: string, memberName: string): this {
    this.message += `\nrequested by ${className} (name '${memberName}')`;
    return this;
  }
}

export class UnknownServiceError extends DiError {
  override readonly name = 'UnknownServiceError';

  constructor(className: string) {
    super(`Unknown service: '${className}'`);
  }
}

export class RecursiveDependencyError extends DiError {
  override readonly name = 'RecursiveDependencyError';

  constructor(className: string) {
    super(`Circular service dependency detected: '${className}'`);
  }
}

const services = new Map<Class, ServiceEntry>();
const propInjections = new Map<Class, Injection[]>();

function addInjection(owner: Class, injection: Injection): void {
  const own = propInjections.get(owner);
  if (own) own.push(injection);
  else propInjections.set(owner, [injection]);
}

// biome-ignore lint/complexity/noStaticOnlyClass: `Container.get` is how the whole code base names it
export class Container {
  static register(type: new () => unknown): void {
    if (!services.has(type)) services.set(type, { create: () => new type(), evaluating: false });
  }

  /**
   * Sets the service for a contract, which is an abstract class of `contracts`. Lower folders inject the contract, and
   * the start of the app or a test provides the service. `create` is called when the service is first needed.
   */
  static provide<T>(contract: ServiceClass<T>, create: () => T): void {
    services.set(contract, { create, evaluating: false });
  }

  static registerInjectedProperty(owner: Class, propName: string, propType: ServiceClass): void {
    addInjection(owner, { propName, propType });
  }

  /** Calls `getType` only when the service is needed, so that the files of two services can import each other. */
  static registerInjectedPropertyWithFunc(owner: Class, propName: string, getType: () => ServiceClass): void {
    addInjection(owner, {
      propName,
      get propType() {
        return getType();
      },
    });
  }

  static get<T>(type: ServiceClass<T>): T {
    const entry = services.get(type);
    if (!entry) throw new UnknownServiceError(type?.name ?? String(type));
    if (entry.instance !== undefined) return entry.instance as T;
    if (entry.evaluating) throw new RecursiveDependencyError(type.name);
    entry.evaluating = true;
    try {
      entry.instance = entry.create();
      return entry.instance as T;
    } finally {
      entry.evaluating = false;
    }
  }

  /** The injected members of a class, those of its base classes first. */
  static getInjectionsOf(type: Class): Injection[] {
    const own = propInjections.get(type) ?? [];
    const base = Object.getPrototypeOf(type) as Class;
    return base === Function.prototype ? own : [...Container.getInjectionsOf(base), ...own];
  }

  static fillInjectionsOf(object: object): void {
    const type = object.constructor as Class;
    for (const injection of Container.getInjectionsOf(type)) {
      try {
        (object as Record<string, unknown>)[injection.propName] = Container.get(injection.propType);
      } catch (error) {
        if (error instanceof DiError) error.requestedBy(type.name, injection.propName);
        throw error;
      }
    }
  }
}

/** Marks a class as a service. */
export function Service() {
  return (type: new () => unknown): void => Container.register(type);
}

/** Marks a member that gets a service. The type is returned by a function, so that circular imports do no harm. */
export function Inject(getType: () => ServiceClass) {
  return (prototype: object, propName: string): void =>
    Container.registerInjectedPropertyWithFunc(prototype.constructor as Class, propName, getType);
}
