import { Container } from '../../../core/dependencyInjection';
import { ObjectSerializer } from '../../../core/objectSerializer';
import { webserviceSerializerData } from '../serializer';
import { WebService } from '../webservice';

/** Returns the web service, ready to build requests. */
export function createWebService(): WebService {
  Container.get(ObjectSerializer).initialize([webserviceSerializerData]);
  return Container.get(WebService);
}

/** Returns the data in the form in which they are stored and sent. */
export const asSent = (body: unknown) => JSON.parse(JSON.stringify(body));

/** Returns a new record with these members. */
export const make = <T extends object>(type: new () => T, members: Partial<T>): T =>
  Object.assign(new type(), members);
