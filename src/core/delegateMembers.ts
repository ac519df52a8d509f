import { applyMixin } from './applyMixin';
import { type Class, Container } from './dependencyInjection';

/** The names of the members that an object delegates, by service. */
export type DelegatedNames<Services> = {
  readonly [Service in keyof Services]?: readonly (keyof Services[Service])[];
};

type All<Union> = (Union extends unknown ? (each: Union) => void : never) extends (all: infer Whole) => void
  ? Whole
  : never;

/** The members that `delegateMembers` adds to a class. */
export type DelegatedMembers<Services, Table extends DelegatedNames<Services>> = All<
  {
    [Service in keyof Table & keyof Services]: Table[Service] extends readonly (infer Name)[]
      ? Pick<Services[Service], Name & keyof Services[Service]>
      : never;
  }[keyof Table & keyof Services]
>;

type Holder = Record<string, Record<string, unknown>>;

/** Adds the listed members of its injected services to a class. They call the service or read its value. */
export function delegateMembers(
  type: Class,
  table: Readonly<Record<string, readonly string[] | undefined>>,
): void {
  const members: Record<string, unknown> = {};
  for (const { propName, propType } of Container.getInjectionsOf(type))
    for (const name of table[propName] ?? [])
      if (name in propType.prototype)
        members[name] = function (this: Holder, ...args: unknown[]) {
          return (this[propName]![name] as (...args: unknown[]) => unknown)(...args);
        };
      else
        Object.defineProperty(members, name, {
          get(this: Holder) {
            return this[propName]![name];
          },
          configurable: true,
        });
  applyMixin(type.prototype, members);
}
