/** Returns the name of a capture rule. Master data may contain its path instead: "imageCapture/rules/damage". */
export const ruleNameOf = (rule = ''): string => rule.replace(/^imageCapture\/rules\//, '');
