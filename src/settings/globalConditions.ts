/** Conditions by name, which the expressions of all screens can use. Each is an expression of `self` and `args`. */
export const globalConditions = (): Record<string, string> => ({});
