/*
 * Checks what is sent for messages and their statuses, and how long the back-end's number of a
 * message is kept. The first two tests only create tasks and compare their parameters. The last
 * one runs two queues one after the other over the same SQLite plugin, as if the app had been
 * restarted in between, and then looks at the mailbox of the test back-end and at the stored
 * values.
 */
import { expect, test } from 'vitest';
import { createSqlitePlugin } from '../../../../platform/testing/sqlite';
import { moment } from '../../../core/date';
import { AddInfo } from '../../data/addInfo';
import { Message } from '../../data/message';
import { MessageAttachment } from '../../data/messageAttachment';
import { MessageSet } from '../../data/messageSet';
import { Registration } from '../../data/registrationRecord';
import { Vehicle } from '../../data/vehicle';
import { asSent, createWebService, make } from '../testing/requestTools';
import { startQueue } from '../testing/startQueue';
import { startTestBackend } from '../testing/startTestBackend';
import { AddTextMessageTask } from './wsqTaskAddTextMessage';
import { DeleteMessengerDataTask } from './wsqTaskDeleteMessengerData';
import { SetTextMessageStatusOrSynchronizationTask } from './wsqTaskSetTextMessageStatusOrSynchronization';

createWebService();
const TIME = '2024-05-17T08:30:00.000Z';
const registration = make(Registration, { deviceId: '4711' });
const Origin = { DeviceId: '4711', System: 'QORE' };

/**
 * `members` come last and so can replace the id and the time. They reach only the message: its
 * current status is an object of its own, whose time is set afterwards to make the expected data
 * predictable.
 */
function write(messageId: string, members: Partial<Message> = {}): MessageSet {
  const set = new MessageSet();
  set.addMessage(make(Message, { messageId, dateTime: moment(TIME), ...members }));
  set.messages[0]!.currentStatus.dateTime = moment(TIME);
  return set;
}

test('a message is sent with its sender, recipient, position and attachments', () => {
  const message = write('M1', {
    subject: 'Tor 3',
    origin: registration,
    attachmentList: [
      make(MessageAttachment, {
        name: 'a.png',
        contentType: 'IMAGE_PNG',
        datetime: moment(TIME),
        data: 'data:image/png;base64,QUJD',
      }),
    ],
  });
  // This `AddInfo` holds no position, and the expected `GeoPosition` is an empty object.
  message.messages[0]!.currentStatus.addInfo = new AddInfo();
  // No recipient was set, yet the group `Disponent` is expected. Of the attachment's data URL only
  // the part after the comma is sent, here `QUJD`.
  expect(asSent(AddTextMessageTask.create(message).parameters).params.Reqdata.TextMessageList).toEqual([
    {
      MessageId: 'M1',
      MessageData: {
        ...{
          InReplyToId: '',
          MessageThreadId: '',
          DateTime: TIME,
          Sender: {},
          Subject: 'Tor 3',
          Message: '',
        },
        RecipientList: [{ Item: 'Disponent', ItemElementName: 'Group' }],
        AttachmentList: [{ Name: 'a.png', ContentType: 'IMAGE_PNG', DateTime: TIME, Data: 'QUJD' }],
        GeoPosition: {},
        Origin,
      },
    },
  ]);
});

test('the status of a message is sent with its flags and the vehicle', () => {
  const create = (origin: Registration) => {
    const message = write('M1', { entryNo: 'E1' });
    // `deleted` is set before `read`, but the list is expected as READ, DELETED; `toEqual` also
    // compares the order.
    Object.assign(message.messages[0]!.currentStatus, { deleted: true, read: true });
    const { parameters } = SetTextMessageStatusOrSynchronizationTask.create(message, origin);
    return asSent(parameters).params.Reqdata.TextMessageList[0];
  };
  const status = { SetFlagList: ['READ', 'DELETED'], DateTime: TIME };
  expect(create(registration)).toEqual({
    MessageId: 'M1',
    MessageEntryId: 'E1',
    StatusList: [{ ...status, Origin }],
  });
  // The device's vehicle type `truck` is expected in the back-end's form, `LKW`.
  const vehicle = make(Vehicle, { vehicleNo: 'V1', vehicleType: 'truck' });
  expect(create(make(Registration, { vehicle })).StatusList[0].StatusAddInfo).toEqual({
    Vehicle: { No: 'V1', Type: 'LKW' },
  });
});

test('statuses of a message contain its number at the back-end, which is kept until the message is deleted', async () => {
  const backend = await startTestBackend();
  // Both queues get this one plugin, so the second finds what the first has stored.
  const plugin = createSqlitePlugin();
  const first = await startQueue(plugin);
  const message = write('M1');
  // M2 is never deleted by its id, which later shows that deleting M1 leaves the numbers of other
  // messages alone.
  await first.queue.enqueue([AddTextMessageTask.create(message), AddTextMessageTask.create(write('M2'))]);
  await first.queue.run();

  const { queue, repository } = await startQueue(plugin);
  expect(queue.getDataKeys(), 'the start of the app does not read the numbers').toEqual([]);
  message.messages[0]!.currentStatus.read = true;
  // The status comes first because it needs the number of M1, which the deletion after it removes.
  await queue.enqueue([
    SetTextMessageStatusOrSynchronizationTask.create(message, registration),
    DeleteMessengerDataTask.create(['M1']),
  ]);
  await queue.run();
  // The mailbox already holds one entry ahead of the two messages sent here, so that one is
  // skipped.
  const written = backend.state.mailbox.messages.slice(1);
  expect(written).toMatchObject([
    { MessageId: 'M1', flags: ['READ'] },
    { MessageId: 'M2', flags: [] },
  ]);
  expect(queue.getDataKeys()).toEqual(['messageEntryNo.M2']);
  // Without ids the task applies to all messages. The repository is checked as well, since the
  // values must also be gone from storage.
  await queue.enqueue(DeleteMessengerDataTask.create());
  await queue.run();
  expect(await repository.loadAllWebserviceData()).toEqual({});
});
