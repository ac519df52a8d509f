import type { WebServiceMapper } from '../../core/objectMapper';

/** New records of the class, filled by the rule. */
export const mapAll = <T extends object>(
  sources: readonly object[] | null | undefined,
  type: new () => T,
  ruleName: string,
  mapper: WebServiceMapper,
): T[] => (sources ?? []).map((source) => mapper.map(source, new type(), ruleName));
