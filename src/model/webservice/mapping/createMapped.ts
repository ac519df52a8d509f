import type { ObjectFactory } from '../../../core/objectFactory';
import type { ObjectMapper } from '../../../core/objectMapper';

/** Creates a record of the class `objectName`, and fills it by the mapping rule `ruleName`. */
export const createMapped = <T extends object>(
  source: object | null | undefined,
  objectName: string,
  ruleName: string,
  factory: ObjectFactory,
  mapper: ObjectMapper,
): T => mapper.map(source, (factory.createObject(objectName) ?? {}) as T, ruleName);
