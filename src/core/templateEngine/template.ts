// biome-ignore lint/suspicious/noExplicitAny: each kind of component describes the values of its own attributes
export type Attributes = Record<string, any>;

/** A component as templates store it. */
export interface TemplateNode {
  type: string;
  attributes?: Attributes;
  /** Children by slot. */
  slots?: Record<string, TemplateNode[]>;
}

/** A point in page coordinates, or in fractions of a component's width and height. */
export interface Point {
  x: number;
  y: number;
}

/** Returns a deep copy. Functions, which templates made by code can contain, are not copied. */
export function copyTemplate<T>(value: T): T {
  if (Array.isArray(value)) return value.map(copyTemplate) as T;
  if (typeof value !== 'object' || value === null) return value;
  const copy: Record<string, unknown> = {};
  for (const [name, member] of Object.entries(value)) copy[name] = copyTemplate(member);
  return copy as T;
}
