import { evaluateExpression } from '../../core/codeBinder';

/** Evaluates a rule whose failure need not be reported. Returns undefined if it fails or is missing. */
// biome-ignore lint/suspicious/noExplicitAny: only the caller knows the type of the result
export function tryExpression(text: string | null | undefined, inputs: Record<string, unknown>): any {
  if (!text) return undefined;
  try {
    return evaluateExpression(text, inputs);
  } catch {
    return undefined;
  }
}
