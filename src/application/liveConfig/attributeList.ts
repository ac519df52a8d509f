/*
 * Turns the selected components into the data from which the host page builds its input fields.
 * `describeAttributes` first reduces the components to the attributes they share, then gives each
 * one a caption and, if its type has a list, the choices. `groupsOf` takes that result and returns
 * the groups that occur in it. Lists are looked up by type name in `AttributeSources` on each
 * call, so nothing is remembered here between calls.
 */
import type { AttributeDescription } from '../../core/templateEngine/attributes';
import type { Component } from '../../core/templateEngine/components/component';
import { copyTemplate } from '../../core/templateEngine/template';
import type { ViewAction } from '../../core/workflowDefinition';
import type { Caption, ComponentRef } from './records';

/** The values to choose from. */
export interface Choices {
  options?: readonly unknown[];
  optionsText?: readonly Caption[];
  optionsIcon?: readonly string[];
}

interface DescribedValue extends Choices {
  name: string;
  caption: Caption;
  type: string;
  expressionType?: string;
  /** Undefined if the selected components have different values. */
  value?: unknown;
  /** The actions that a button can have. */
  objects?: { type: string; caption: Caption; icon: string; attributes: DescribedValue[] }[];
}

/** An attribute of the selected components, with the data that the host page needs for its input field. */
export interface HostAttribute extends DescribedValue {
  group: AttributeDescription['group'];
  experienceLevel: number;
  selectedComponents: ComponentRef[];
}

export interface HostAttributeGroup {
  id: string;
  caption: Caption;
  initiallyExpanded: boolean;
}

/** The values that attributes can have: a list for each type, and the actions of the open page. */
export interface AttributeSources {
  lists: Record<string, (() => Choices) | undefined>;
  viewActions: Record<string, ViewAction>;
}

/**
 * The order of these entries is the order in which `groupsOf` returns the groups. An attribute
 * whose group is not listed here appears in none of them.
 */
const GROUPS: [id: AttributeDescription['group'], initiallyExpanded: boolean][] = [
  ['keyValuePair', true],
  ['data', true],
  ['format', true],
  ['style', true],
  ['padding', false],
  ['advanced', false],
];

const COLORS = [
  'default',
  'green',
  'light-green',
  'orange',
  'light-orange',
  'red',
  'light-red',
  'yellow',
  'pink',
  'white',
  'blue',
  'gray',
];

/** Returns names to choose from, with a caption for each. */
export const captioned = (options: readonly string[], group: string): Choices => ({
  options,
  optionsText: options.map((name) => [`${group}.${name}`, name]),
});

export function iconChoices(names: readonly string[]): Choices {
  const optionsIcon = names.map((name) => `@mox_icons/${name.slice('mox_'.length)}`);
  return { ...captioned(names, 'icons'), optionsIcon };
}

/**
 * The lists are parallel, so the empty entry goes to the front of each one that exists. Otherwise
 * the captions and icons would shift against their options.
 */
const withEmpty = ({ options = [], optionsText, optionsIcon }: Choices): Choices => ({
  options: ['', ...options],
  ...(optionsText && { optionsText: [[''], ...optionsText] }),
  ...(optionsIcon && { optionsIcon: ['', ...optionsIcon] }),
});

/**
 * Returns the choices for a type. If the type ends with "?", an empty value is also allowed. For expressions, the
 * choices are quoted texts.
 */
function getChoices(type: string | undefined, { lists }: AttributeSources, isExpression = false) {
  // The type `color?` uses the list `color` and gets an empty choice in addition. An unknown or
  // missing type has no choices.
  const isOptional = type?.endsWith('?');
  const choices = type && lists[isOptional ? type.slice(0, -1) : type]?.();
  if (!choices) return undefined;
  // Only the options are quoted, not their captions: `green` becomes `'green'`, a text inside an
  // expression. This happens before `withEmpty`, so the empty choice stays an empty expression
  // instead of a quoted empty text.
  const named = isExpression
    ? { ...choices, options: choices.options?.map((option) => `'${option}'`) }
    : choices;
  return isOptional ? withEmpty(named) : named;
}

function describe(
  name: string,
  { type, expressionType, options }: Pick<DescribedValue, 'type' | 'expressionType' | 'options'>,
  value: unknown,
  sources: AttributeSources,
): DescribedValue {
  const described: DescribedValue = {
    name,
    caption: [`templateEditor.attributes.*.${name}`, name],
    type,
    expressionType,
    value,
    options,
  };
  const choices = getChoices(type, sources);
  // A list for the type itself has priority. The expression type is only looked up if there is
  // none, and then the field keeps its type and merely offers quoted texts.
  const expressionChoices = choices ? undefined : getChoices(expressionType, sources, true);
  if (type === 'actions')
    Object.assign(described, { type: 'objectArray', objects: describeActions(sources) });
  else if (choices) Object.assign(described, choices, { type: 'select' });
  else if (expressionChoices) Object.assign(described, expressionChoices, { expressionType: 'string' });
  // Runs after the choices are merged, because they may have replaced the options. Captions that a
  // list brings along are kept; only options without captions get them here, from the key for this
  // attribute to the plain option.
  described.optionsText ??= described.options?.map((option) => [
    `templateEditor.attributeOptions.*.${name}.${option}`,
    `templateEditor.attributeOptions.*.*.${option}`,
    String(option),
  ]);
  return described;
}

/**
 * Calls `describe` again for the attributes of each action, with the values from the action's own
 * description. Such an attribute must not have the type `actions` itself, or the two functions
 * would call each other without end.
 */
const describeActions = (sources: AttributeSources): DescribedValue['objects'] =>
  Object.entries(sources.viewActions).map(([type, { icon, attributes }]) => ({
    type,
    caption: [`templateEditor.viewActions.${type}`, type],
    icon,
    attributes: Object.entries(attributes).map(([name, attribute]) =>
      describe(name, attribute, attribute.value, sources),
    ),
  }));

/** Returns the attributes that all components have. A value is undefined if the components differ. */
function combine(components: readonly Component[]): [name: string, AttributeDescription, value: unknown][] {
  // Without components, `first` is undefined and the result is empty.
  const [first, ...others] = components.map((component) => ({
    descriptions: component.getAttributeDescription(),
    values: component.getAttributes(),
  }));
  // A name counts as shared only if its type is the same everywhere. The description of the first
  // component is then used for all of them, including its group and experience level.
  return Object.entries(first?.descriptions ?? {})
    .filter(([name, { type }]) => others.every(({ descriptions }) => descriptions[name]?.type === type))
    .map(([name, description]) => {
      const value = first.values[name];
      // Values are compared by identity: `red`, `red` and `blue` give undefined, and so do two
      // separate objects with equal content. A single component keeps its value, because there are
      // no others to differ.
      const isCommon = others.every(({ values }) => values[name] === value);
      return [name, description, isCommon ? value : undefined];
    });
}

export function describeAttributes(
  components: readonly Component[],
  selected: readonly ComponentRef[],
  sources: AttributeSources,
): HostAttribute[] {
  return combine(components).map(([name, description, value]) => ({
    ...describe(name, description, copyTemplate(value), sources),
    group: description.group,
    experienceLevel: description.experienceLevel ?? 3,
    selectedComponents: selected.map(({ path }) => ({ path })),
  }));
}

export const groupsOf = (attributes: readonly HostAttribute[]): HostAttributeGroup[] =>
  GROUPS.filter(([id]) => attributes.some(({ group }) => group === id)).map(([id, initiallyExpanded]) => ({
    id,
    caption: [`templateEditor.attributeGroups.${id}`, id],
    initiallyExpanded,
  }));

/**
 * Brings no captions, so `describe` derives them from the attribute name and the color.
 */
export const colorChoices = (): Choices => ({ options: COLORS });
