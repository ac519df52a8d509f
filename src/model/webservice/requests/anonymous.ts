import { isPresent } from '../../../core/fields';
import type { HostRecord } from '../../../core/objectSerializer';
import type { RequestContext } from './requestContext';

type Elements = Record<string, unknown>;
type Context = Pick<RequestContext, 'serializer'>;

/** Elements that a configuration defines; they stand beside those of the app's package. */
const CONFIGURED = 'listFromConfig';

const hostElements = (elements: Elements, serializerGroup: string, { serializer }: Context): HostRecord[] =>
  Object.entries(elements)
    .map(([Key, element]) => ({
      Key,
      value: serializer.serialize(element as object, `${serializerGroup}.${Key}`),
    }))
    .filter(({ value }) => isPresent(value));

const toSchema = (list: unknown[]): HostRecord | null =>
  list.length ? { AnonymousSchemaElementList: list } : null;

/**
 * Data whose schema belongs to a package of the app, which also brings the serializers. What none of them writes is
 * not sent.
 */
export const hostPlannedAnonymous = (
  anonymous: Elements | null | undefined,
  serializerGroup: string,
  context: Context,
): HostRecord | null => toSchema(hostElements(anonymous ?? {}, serializerGroup, context));

/** The same of a status or an activity, for which configurations have elements of their own. */
export function hostAnonymous(
  anonymous: Elements | null | undefined,
  serializerGroup: string,
  context: Context,
): HostRecord | null {
  const { [CONFIGURED]: configured, ...elements } = anonymous ?? {};
  return toSchema([
    ...hostElements(elements, serializerGroup, context),
    ...Object.values((configured as object | undefined) ?? {}),
  ]);
}
