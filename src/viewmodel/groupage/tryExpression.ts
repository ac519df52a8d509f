import { evaluateExpression } from '../../core/codeBinder';

/** The value of a rule whose failure is no news: then, and without a rule, it gives nothing. */
// biome-ignore lint/suspicious/noExplicitAny: the reader knows what the setting gives
export function tryExpression(text: string | null | undefined, inputs: Record<string, unknown>): any {
  if (!text) return undefined;
  try {
    return evaluateExpression(text, inputs);
  } catch {
    return undefined;
  }
}
