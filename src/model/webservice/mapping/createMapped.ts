import type { ObjectFactory } from '../../../core/objectFactory';
import type { ObjectMapper } from '../../../core/objectMapper';

/** For final steps: a new record of the class, filled by the rule. */
export const createMapped = <T extends object>(
  source: object | null | undefined,
  objectName: string,
  ruleName: string,
  factory: ObjectFactory,
  mapper: ObjectMapper,
): T => mapper.map(source, (factory.createObject(objectName) ?? {}) as T, ruleName);
