import { Container, Inject, Service } from './dependencyInjection';
import { ObjectFactory } from './objectFactory';
import { getObjectValue, setObjectValue } from './objectPath';
import { listOf, type OneOrMore } from './oneOrMore';

/** A row of the database or a record of the back-end. */
export type Source = Record<string, unknown>;

/** The records that a rule fills, by name. "root" is the one that the caller handed in. */
export type MappingContext = Record<string, unknown>;

/** A function that completes the records of a rule, for everything that tables cannot express. */
export type FinalStep = (
  this: MappingContext,
  // biome-ignore lint/suspicious/noExplicitAny: every rule knows the class of its target
  target: any,
  context: MappingContext,
  // biome-ignore lint/suspicious/noExplicitAny: and the members of its source
  source: any,
  factory: ObjectFactory,
  mapper: ObjectMapper,
) => void;

export interface SubMapping {
  /** Path of the part of the source that is read. If it is missing, the whole source is read. */
  source?: string;
  /** Where the record that is filled is in the context, such as "root.address". */
  dest?: string;
  /** The name of the rule that fills the record. */
  map: string;
  /**
   * The class name for the elements of a list. If it is set, `dest` is a list, and each element of the source adds a
   * record to it.
   */
  objectName?: string;
  /**
   * Only members with this prefix are read, under their names without it. "stat#__" reads "stat000__id", "stat001__id"
   * and so on as the elements of a list.
   */
  sourcePropPrefix?: string;
}

/**
 * Describes how one kind of record is filled. Paths in the context begin with the name of a record, as in
 * "root.address.city". The members are applied in the order of their declaration.
 */
export interface MappingRule {
  /** Further records to fill. */
  getObjects?: OneOrMore<{ name: string; objectName: string }>;
  /** For each path in the source, the paths in the context to which its value is copied. */
  setValues?: Record<string, OneOrMore<string>>;
  subMapping?: OneOrMore<SubMapping>;
  /** Fixed values, by their path in the context. */
  statics?: Record<string, unknown>;
  final?: OneOrMore<FinalStep>;
}

export type MappingTable = Record<string, MappingRule>;

/**
 * Returns entries for `setValues` that copy members of the source to fields of a record.
 *
 * @param fields the name of the record's field, by the name of the source's member
 * @param prefix comes before the names of the members in the source
 * @param record the name of the filled record
 */
export function toRecord(
  fields: Record<string, string>,
  prefix = '',
  record = 'root',
): Record<string, string> {
  const places: Record<string, string> = {};
  for (const [member, field] of Object.entries(fields)) places[prefix + member] = `${record}.${field}`;
  return places;
}

/**
 * The names of members without their prefix, by prefix and full name. The text is empty if the name does not begin with
 * the prefix. These texts are stored, because thousands of rows have the same names.
 */
const shortNames = new Map<string, Map<string, string>>();

/** Returns the members whose names begin with the prefix, under their names without it. */
function filterByPrefix(source: Source, prefix = ''): Source {
  if (!prefix) return source;
  const known = shortNames.get(prefix) ?? new Map<string, string>();
  shortNames.set(prefix, known);
  const filtered: Source = {};
  for (const name of Object.keys(source)) {
    let shortName = known.get(name);
    if (shortName === undefined) {
      shortName = name.startsWith(prefix) ? name.slice(prefix.length) : '';
      known.set(name, shortName);
    }
    if (shortName) filtered[shortName] = source[name];
  }
  return filtered;
}

/** Reads a list whose elements are side by side in one row: "stat000__id", "stat000__value", "stat001__id" … */
function readNumbered(source: Source, stem: string): Source[] {
  const elements: Source[] = [];
  for (const [name, value] of Object.entries(filterByPrefix(source, stem))) {
    const [, index, member] = /^(\d{3})__(.*)$/.exec(name) ?? [];
    if (!index) continue;
    while (elements.length <= Number(index)) elements.push({});
    elements[Number(index)][member] = value;
  }
  return elements;
}

function readList(source: unknown, prefix = ''): Source[] {
  const numberAt = prefix.indexOf('#');
  if (numberAt >= 0) return source ? readNumbered(source as Source, prefix.slice(0, numberAt)) : [];
  return Array.isArray(source) ? source.map((element) => filterByPrefix(element, prefix)) : [];
}

/** Fills records from rows and from the back-end's answers, by the rules in tables. */
export abstract class ObjectMapper {
  @Inject(() => ObjectFactory) private readonly objectFactory!: ObjectFactory;

  private mappingRules: MappingTable = {};

  constructor() {
    Container.fillInjectionsOf(this);
  }

  /** Sets the rules. A rule of a later table replaces the one of the same name in an earlier table. */
  initialize(tables: readonly (MappingTable | null | undefined)[]): void {
    this.mappingRules = Object.assign({}, ...tables);
  }

  /**
   * Fills the target and returns it. If there is no rule of that name, copies all members unchanged.
   *
   * @param prefix only members with this prefix are read, under their names without it
   */
  map<T extends object>(
    source: object | null | undefined,
    target: T = {} as T,
    ruleName: string,
    prefix?: string,
  ): T {
    if (!source) return target;
    const filtered = filterByPrefix(source as Source, prefix);
    const rule = this.findRule(ruleName);
    if (rule) this.apply(rule, filtered, target);
    else Object.assign(target, filtered);
    return target;
  }

  private findRule(name: string): MappingRule | undefined {
    return getObjectValue(this.mappingRules, name);
  }

  private create(objectName: string): object {
    return this.objectFactory.createObject(objectName) ?? {};
  }

  private apply(rule: MappingRule | undefined, source: Source, target: unknown): void {
    if (!rule || !source || !target) return;
    const context: MappingContext = { root: target };
    for (const { name, objectName } of listOf(rule.getObjects)) context[name] = this.create(objectName);
    for (const [from, places] of Object.entries(rule.setValues ?? {})) {
      const value = getObjectValue(source, from);
      if (value !== undefined) for (const place of listOf(places)) setObjectValue(context, place, value);
    }
    for (const subMapping of listOf(rule.subMapping)) this.applyNested(subMapping, source, context);
    for (const [place, value] of Object.entries(rule.statics ?? {})) setObjectValue(context, place, value);
    for (const step of listOf(rule.final))
      step.call(context, target, context, source, this.objectFactory, this);
  }

  private applyNested(subMapping: SubMapping, wholeSource: Source, context: MappingContext): void {
    const { dest, objectName, sourcePropPrefix: prefix } = subMapping;
    const source = subMapping.source ? getObjectValue(wholeSource, subMapping.source) : wholeSource;
    const rule = this.findRule(subMapping.map);
    let target = dest ? getObjectValue(context, dest) : context;

    if (objectName) {
      target = target ?? [];
      for (const element of readList(source, prefix)) {
        const record = this.create(objectName);
        target.push(record);
        this.apply(rule, element, record);
      }
    } else if (source || prefix) this.apply(rule, filterByPrefix(source ?? {}, prefix), target);

    if (dest && target) setObjectValue(context, dest, target);
  }
}

/** Fills records from rows of the database. */
@Service()
export class RepositoryMapper extends ObjectMapper {}

/** Fills records from the answers of the back-end. */
@Service()
export class WebServiceMapper extends ObjectMapper {}
