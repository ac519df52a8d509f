import { isPresent } from '../../../core/fields';
import type { HostRecord } from '../../../core/objectSerializer';
import type { RequestContext } from './requestContext';

type Elements = Record<string, unknown>;
type Context = Pick<RequestContext, 'serializer'>;

/**
 * The member of anonymous data for the elements that a company's configuration has added. These are sent unchanged. All
 * other elements are defined by the package of the edition.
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
 * Returns anonymous data for the back-end. The package of the edition defines them and their serializers. Elements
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
