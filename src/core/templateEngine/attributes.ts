/** What the template editor offers for an attribute, and the value that stands in for a missing one. */
export interface AttributeDescription {
  /** Where the editor lists it. */
  group: 'keyValuePair' | 'data' | 'format' | 'style' | 'padding' | 'advanced';
  /** "?" at the end allows the empty value. */
  type: string;
  /** What an expression has to give. */
  expressionType?: string;
  default: unknown;
  /** The values to choose from. */
  options?: readonly string[];
  /** Lower levels of the editor hide it; 3 when missing. */
  experienceLevel?: number;
}

/** In the order in which the editor lists them. */
export type AttributeDescriptions = Record<string, AttributeDescription>;

type Group = AttributeDescription['group'];

export const attribute = (group: Group, type: string, value: unknown = ''): AttributeDescription => ({
  group,
  type,
  default: value,
});

export const expression = (group: Group, expressionType?: string, value = ''): AttributeDescription => ({
  group,
  type: 'expression',
  ...(expressionType && { expressionType }),
  default: value,
});

export const select = (
  group: Group,
  options: readonly string[],
  value = options[0],
): AttributeDescription => ({
  group,
  type: 'select',
  default: value,
  options,
});

export const forExperts = (description: AttributeDescription): AttributeDescription => ({
  ...description,
  experienceLevel: 4,
});

export function getDefaults(descriptions: AttributeDescriptions): Record<string, unknown> {
  const defaults: Record<string, unknown> = {};
  for (const [name, description] of Object.entries(descriptions)) defaults[name] = description.default;
  return defaults;
}

/** A length without a unit is in "em"; a comma is read as a decimal point. */
export function normalizeLength(length: unknown): string {
  const text = String(length).replace(',', '.');
  return /^\d+(\.\d+)?$/.test(text) ? `${text}em` : text;
}
