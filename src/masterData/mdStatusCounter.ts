/** Counts the tasks below another one. Every name can be read and increased; an unknown one counts from 0. */
export type StatusCounter = Record<string, number>;

/** Rules name the groups of a counter like variables: without this, an unknown one would be a global name. */
const anyName: ProxyHandler<StatusCounter> = {
  has: () => true,
  get: (counts, name) => (typeof name === 'string' ? (counts[name] ?? 0) : undefined),
};

export const createStatusCounter = (counts: StatusCounter): StatusCounter =>
  new Proxy(Object.assign(Object.create(null), counts), anyName);
