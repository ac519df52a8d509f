import { Container } from '../../../core/dependencyInjection';
import { ObjectSerializer } from '../../../core/objectSerializer';
import { webserviceSerializerData } from '../serializer';
import { WebService } from '../webservice';

/** The facade, ready to write requests. */
export function createWebService(): WebService {
  Container.get(ObjectSerializer).initialize([webserviceSerializerData]);
  return Container.get(WebService);
}

/** As it is stored and sent. */
export const asSent = (body: unknown) => JSON.parse(JSON.stringify(body));

/** A new record with these members. */
export const make = <T extends object>(type: new () => T, members: Partial<T>): T =>
  Object.assign(new type(), members);
