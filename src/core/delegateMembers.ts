import { applyMixin } from './applyMixin';
import { type Class, Container } from './dependencyInjection';

/**
 * Lists members of services that another class also has. The keys are the names of the services in this class. If the
 * class has another name for a member, an object contains this name and the service's own:
 *
 *     { model: ['setTourState', 'getTourState', { deleteData: 'deleteGroupageData' }] }
 *
 * `this.deleteData()` then calls `this.model.deleteGroupageData()`.
 */
export type DelegatedNames<Services> = {
  readonly [Service in keyof Services]?: readonly (
    | keyof Services[Service]
    | Readonly<Record<string, keyof Services[Service]>>
  )[];
};

/** The types of the members that `delegateMembers` adds to a class. */
export type DelegatedMembers<Services, Table extends DelegatedNames<Services>> = All<
  {
    [Service in keyof Table & keyof Services]: Table[Service] extends readonly (infer Name)[]
      ? Pick<Services[Service], Extract<Name, keyof Services[Service]>> | Renamed<Services[Service], Name>
      : never;
  }[keyof Table & keyof Services]
>;

type Renamed<Service, Names> = Names extends object
  ? { [OwnName in keyof Names]: Service[Names[OwnName] & keyof Service] }
  : never;

/** An object type with the members of all types in a union. */
type All<Union> = (Union extends unknown ? (each: Union) => void : never) extends (all: infer Whole) => void
  ? Whole
  : never;

type Names = readonly (string | Readonly<Record<string, string>>)[];
type Holder = Record<string, Record<string, unknown>>;
type Operation = (...args: unknown[]) => unknown;

/**
 * Adds the listed members to a class. Functions call the service with all arguments, even with those that a click adds.
 * If the service must not get them, write a method instead. Other members, and functions that the service has in its
 * fields, are read from the service and cannot be changed. The members of the class itself take precedence.
 *
 * @param run runs each call, and can also do something before and after it
 */
export function delegateMembers(
  type: Class,
  table: Readonly<Record<string, Names>>,
  run: (call: () => unknown) => unknown = (call) => call(),
): void {
  const members: Record<string, unknown> = {};
  const services = Container.getInjectionsOf(type);
  for (const [service, names] of Object.entries(table)) {
    const { prototype } = services.find(({ propName }) => propName === service)!.propType;
    const add = (ownName: string, name: string) => {
      if (name in prototype)
        members[ownName] = function (this: Holder, ...args: unknown[]) {
          return run(() => (this[service]![name] as Operation)(...args));
        };
      else
        Object.defineProperty(members, ownName, {
          get(this: Holder) {
            return this[service]![name];
          },
          configurable: true,
        });
    };
    for (const entry of names)
      if (typeof entry === 'string') add(entry, entry);
      else for (const [ownName, name] of Object.entries(entry)) add(ownName, name);
  }
  applyMixin(type.prototype, members);
}
