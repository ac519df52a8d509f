// biome-ignore lint/suspicious/noExplicitAny: each kind of component describes the values of its own attributes
export type Attributes = Record<string, any>;

/** A component as templates store it. */
export interface TemplateNode {
  type: string;
  attributes?: Attributes;
  /** Children by slot. */
  slots?: Record<string, TemplateNode[]>;
}

/** In page coordinates, or as fractions of a component's width and height. */
export interface Point {
  x: number;
  y: number;
}

/** Copies to the bottom; functions, which templates made by code can hold, are shared. */
export function copyTemplate<T>(value: T): T {
  if (Array.isArray(value)) return value.map(copyTemplate) as T;
  if (typeof value !== 'object' || value === null) return value;
  const copy: Record<string, unknown> = {};
  for (const [name, member] of Object.entries(value)) copy[name] = copyTemplate(member);
  return copy as T;
}
