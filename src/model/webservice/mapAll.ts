import type { WebServiceMapper } from '../../core/objectMapper';

/** Returns a new record for each source, filled by the mapping rule. */
export const mapAll = <T extends object>(
  sources: readonly object[] | null | undefined,
  type: new () => T,
  ruleName: string,
  mapper: WebServiceMapper,
): T[] => (sources ?? []).map((source) => mapper.map(source, new type(), ruleName));
