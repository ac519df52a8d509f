import { isPresent } from '../../../core/fields';
import type { HostRecord } from '../../../core/objectSerializer';
import type { RequestContext } from './requestContext';

/** Elements that a configuration defines; they stand beside those of the app's package. */
const CONFIGURED = 'listFromConfig';

/**
 * Data whose schema belongs to a package of the app, which also brings the serializers. What none of them writes is
 * not sent.
 */
export function hostAnonymous(
  anonymous: Record<string, unknown> | null | undefined,
  serializerGroup: string,
  { serializer }: Pick<RequestContext, 'serializer'>,
): HostRecord | null {
  const { [CONFIGURED]: configured, ...elements } = anonymous ?? {};
  const list: unknown[] = [];
  for (const [key, element] of Object.entries(elements)) {
    const value = serializer.serialize(element as object, `${serializerGroup}.${key}`);
    if (isPresent(value)) list.push({ Key: key, value });
  }
  list.push(...Object.values(configured ?? {}));
  return list.length ? { AnonymousSchemaElementList: list } : null;
}
