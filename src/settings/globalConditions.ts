/** Conditions by name, each an expression of `self` and `args`, that the expressions of any screen can ask for. */
export const globalConditions = (): Record<string, string> => ({});
