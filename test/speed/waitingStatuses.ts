/** Runs in the page: stores statuses as a driver does without network, and sends them. */
import { dayTour } from '../../backend/tours';
import { Container } from '../../src/core/dependencyInjection';
import { Registration } from '../../src/model/data/registrationRecord';
import { makeTourTasks } from '../../src/model/data/testing/tourTasks';
import { type QueueModel, WebserviceQueue } from '../../src/model/sending/webserviceQueue';
import { WebServiceClient } from '../../src/model/webservice/client';
import { SetGroupageServiceStatusTask } from '../../src/model/webservice/task/wsqTaskSetGroupageServiceStatus';
import { createProcessing } from '../../src/model/webservice/testing/createProcessing';
import { createWebService } from '../../src/model/webservice/testing/requestTools';
import { openRepository } from '../browser/entries';
import { makePhoto } from './storeCheck';

/** Stores statuses, each with a photo and as a request of its own. */
export async function storeStatuses(count: number): Promise<void> {
  const repository = await openRepository();
  createWebService();
  const client = Container.get(WebServiceClient);
  client.initialize('QORE', 'MorvellApp');
  // Requests go to the origin that the page itself came from.
  client.setBackendUrl(`${location.origin}/DataServices/`);
  let nextId = 0;
  // Has just these three members. The cast below hides this from the type check, so a queue that
  // uses another one would find it undefined only at run time.
  const model: Partial<QueueModel> = {
    getRepository: () => repository,
    // Counts up from R1, and starts again at R1 with each call of `storeStatuses`.
    generateUniqueId: () => `R${++nextId}`,
    isTrainingModeEnabled: () => false,
  };
  Container.get(WebserviceQueue).initialize(model as QueueModel, {});
  const tour = makeTourTasks([dayTour]);
  const registration = new Registration();
  const packages = tour.uni();
  for (let status = 0; status < count; status++) {
    // Goes around the packages when there are more statuses than packages: with 3 packages,
    // statuses 0 to 4 go to packages 0, 1, 2, 0 and 1. The tour needs at least one package,
    // otherwise this line throws.
    const { taskRefId } = packages[status % packages.length]!;
    // Each request gets a new random photo, whose 200,000 bytes become 266,668 characters of
    // Base64.
    const work = createProcessing(tour, { [taskRefId]: { value: 'C50', image: [makePhoto()] } });
    const { type, parameters } = SetGroupageServiceStatusTask.create([work], null, registration);
    await repository.saveWebserviceTask(type, parameters);
  }
}

/**
 * Needs `storeStatuses` to have run in the same page before, because that sets up the queue and
 * its repository.
 */
export const sendStatuses = (): Promise<void> => Container.get(WebserviceQueue).run();
