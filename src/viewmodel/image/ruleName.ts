/** Master data may write a capture rule as the path to it: "imageCapture/rules/damage". */
export const ruleNameOf = (rule = ''): string => rule.replace(/^imageCapture\/rules\//, '');
