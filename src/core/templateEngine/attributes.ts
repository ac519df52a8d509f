/** Describes an attribute for the template editor, and the default for a missing value. */
export interface AttributeDescription {
  /** The group in which the editor lists the attribute. */
  group: 'keyValuePair' | 'data' | 'format' | 'style' | 'padding' | 'advanced';
  /** The type of the value. With a "?" at the end, the value can be empty. */
  type: string;
  /** The type that an expression has to return. */
  expressionType?: string;
  default: unknown;
  /** The values to choose from. */
  options?: readonly string[];
  /** The lowest level of the editor that shows the attribute; 3 if missing. */
  experienceLevel?: number;
}

/** Attributes by name, in the order in which the editor lists them. */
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
