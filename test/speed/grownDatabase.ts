/** Runs in the page: fills the database of the app with the data of a long time. */
import { makeLongTour } from '../../backend/tours';
import { moment } from '../../src/core/date';
import { Message } from '../../src/model/data/message';
import { MessageSet } from '../../src/model/data/messageSet';
import { Registration } from '../../src/model/data/registrationRecord';
import type { Repository } from '../../src/model/repository/repository';
import type { Sql } from '../../src/model/repository/sql';
import { messageNumberKey, saveWebserviceDataSql } from '../../src/model/repository/webserviceQueueData';
import { storeTours } from '../../src/model/testing/storeTours';
import { GroupageCache } from '../../src/model/tourData/groupageCache';
import { openRepository } from '../browser/entries';

/** Creates messages. Every second one comes from this device, because the driver has written it. */
function makeMessages(count: number): Message[] {
  const now = moment();
  return Array.from({ length: count }, (_, index) => {
    const dateTime = moment(now).subtract(count - index, 'hours');
    const message = Object.assign(new Message(), {
      ...{ messageId: `M${index}`, messageThreadId: `M${index}`, dateTime, lastReadDateTime: dateTime },
      ...{ subject: 'Gate 3', msgText: 'Load there today, and bring the empty pallets back' },
    });
    message.origin.deviceId = '1';
    message.sender.deviceId = index % 2 ? '1' : '';
    Object.assign(message.currentStatus, { read: true, dateTime });
    return message;
  });
}

async function storeMessages(repository: Repository, count: number): Promise<void> {
  const set = new MessageSet();
  set.messages = makeMessages(count);
  await repository.saveMessageSet(set);
}

/** Adds the data of 250 days: for each a registration, three messages from the dispatcher and three from the driver. */
export async function addYear(): Promise<void> {
  const repository = await openRepository();
  const active = await repository.loadRegistration();
  for (let day = 0; day < 250; day++)
    await repository.saveRegistration(Object.assign(new Registration(), { tourNo: String(day) }));
  active.dbId = 0;
  await repository.saveRegistration(active);
  await storeMessages(repository, 1500);
  const numbers: Sql[] = [];
  for (let message = 1; message < 1500; message += 2)
    numbers.push(saveWebserviceDataSql(messageNumberKey(`M${message}`), `E${message}`));
  await repository.write(numbers);
}

export async function addTour(): Promise<void> {
  const repository = await openRepository();
  await storeTours(repository, new GroupageCache(), await repository.loadRegistration(), [makeLongTour()]);
  await repository.updateProcessingSendState(['plan']);
}

/** Returns the milliseconds until all messages are loaded. */
export async function timeMessages(count: number): Promise<number> {
  const repository = await openRepository();
  await storeMessages(repository, count);
  const start = performance.now();
  const { messages } = await repository.loadMessengerData(false);
  const time = performance.now() - start;
  if (messages.length !== count) throw new Error('Messages are missing');
  await repository.deleteMessages(messages);
  return time;
}
