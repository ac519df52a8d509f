import { isPresent } from '../../../core/fields';
import type { HostRecord } from '../../../core/objectSerializer';
import type { RequestContext } from './requestContext';

type Elements = Record<string, unknown>;
type Context = Pick<RequestContext, 'serializer'>;

/**
 * Name under which anonymous data contain elements from a configuration. All other elements belong to the app's
 * package.
 */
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
 * Returns anonymous data for the back-end. A package of the app defines their schema and their serializers. Elements
 * without a serializer are not sent.
 */
export const hostPlannedAnonymous = (
  anonymous: Elements | null | undefined,
  serializerGroup: string,
  context: Context,
): HostRecord | null => toSchema(hostElements(anonymous ?? {}, serializerGroup, context));

/** Returns the anonymous data of a status or an activity. They may also contain elements from a configuration. */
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
