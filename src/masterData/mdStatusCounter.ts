/**
 * How many of the tasks below a task are in each group. Any name can be read and increased: a group that was not
 * counted yet has 0.
 */
export type StatusCounter = Record<string, number>;

/**
 * Makes every name a member of the counter. Rules use the groups like variables, so an unknown one would otherwise be a
 * global variable.
 */
const anyName: ProxyHandler<StatusCounter> = {
  has: () => true,
  get: (counts, name) => (typeof name === 'string' ? (counts[name] ?? 0) : undefined),
};

export const createStatusCounter = (counts: StatusCounter): StatusCounter =>
  new Proxy(Object.assign(Object.create(null), counts), anyName);
