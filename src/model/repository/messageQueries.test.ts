import { beforeEach, expect, test } from 'vitest';
import { moment } from '../../core/date';
import { ComObject } from '../data/comObject';
import { Image } from '../data/image';
import { Message, type MessagePriority } from '../data/message';
import { MessageAttachment } from '../data/messageAttachment';
import { MessageSet } from '../data/messageSet';
import type { Repository } from './repository';
import { sql } from './sql';
import { startRepository } from './testing/startRepository';

let repository: Repository;

beforeEach(async () => {
  repository = await startRepository();
});

const time = moment('2024-05-17T08:30:00.000Z');

const createMessage = (messageId: string, more: Partial<Message> = {}) =>
  Object.assign(new Message(), { messageId, dateTime: time, lastReadDateTime: time }, more);

function createSet(...messages: Message[]): MessageSet {
  const set = new MessageSet();
  for (const message of messages) set.addMessage(message);
  return set;
}

const content = (message: Message) => {
  const { origin } = message;
  return { ...JSON.parse(JSON.stringify({ ...message, origin })), changed: undefined };
};
const numbers = ({ messages }: MessageSet) => messages.map(({ messageId }) => messageId);

test('a message is read as it was saved, and a photo becomes an attachment', async () => {
  const message = createMessage('1', {
    ...{ priority: 'IMPORTANT', subject: "Driver's", msgText: 'x', lastReader: 'y' },
    attachmentList: [Object.assign(new MessageAttachment(), { name: 'a', data: 'AA==', datetime: time })],
  });
  Object.assign(message.sender, { deviceId: '12', comObj: new ComObject({ tourNo: '4711' }) });
  Object.assign(message.currentStatus, { read: true, dateTime: time });
  message.origin.subcontractor.subcontractorNo = 'S';
  await repository.saveSingleMessage(message);
  const photo = Object.assign(new Image(), {
    content: 'data:image/png;base64,BB==',
    subject: 'b',
    datetime: time,
  });
  const other = createMessage('2', { attachmentList: [photo as unknown as MessageAttachment] });
  await repository.saveSingleMessage(other);
  await repository.write(
    sql`UPDATE message SET origin = '{"subcontractor":"T","user":"U"}', sender_deviceid = 0 WHERE message_no = '2'`,
  );

  const [loaded, second] = (await repository.loadMessengerData()).messages;
  expect(content(second)).toEqual(content(message));
  expect(second.currentStatus.read).toBe(true);
  expect(loaded.attachmentList).toMatchObject([
    { name: 'b', data: 'BB==', contentType: 'IMAGE_PNG', datetime: time },
  ]);
  expect(loaded.origin).toMatchObject({ subcontractor: { subcontractorNo: 'T' }, user: { userName: 'U' } });
  expect(loaded.sender.deviceId).toBe('');
});

test('a message is stored once, however often the back-end sends it, and keeps its last reader', async () => {
  const [first, again, next] = ['1', '1', '2'].map((id) => createMessage(id));
  await repository.saveMessagesFromServer(createSet(first));
  const delivered = createSet(again, next);
  delivered.metaSync = [
    { handleId: 1, messageId: '1', user: 'Office', dateTime: '2024-05-17T09:00:00Z' },
    { handleId: 2, messageId: '2', user: 'Office', dateTime: '' },
    { handleId: 3, messageId: 'unknown', user: '', dateTime: '' },
  ];
  await repository.saveMessagesFromServer(delivered);
  expect([first.dbId, again.dbId, next.dbId]).toEqual([1, 0, 2]);

  Object.assign(next.currentStatus, { received: true, dateTime: time });
  await repository.saveMessageSet(createSet(next, createMessage('1'), createMessage('3')));
  const set = await repository.loadMessengerData(false);
  expect(numbers(set)).toEqual(['3', '2', '1']);
  expect(set.findByMessageId('2')).toMatchObject({ lastReader: '', currentStatus: { received: true } });
  const read = set.findByMessageId('1');
  expect([read?.lastReader, read?.lastReadDateTime.toISOString()]).toEqual([
    'Office',
    '2024-05-17T09:00:00.000Z',
  ]);
  expect(numbers(await repository.retrieveExpiredMessages(moment(time).add(1, 'second')))).toEqual(['2']);
  await repository.deleteMessages(set.messages.slice(1));
  expect(numbers(await repository.loadMessengerData())).toEqual(['3']);
});

test('a new message gets its row id, even if it is stored together with its request', async () => {
  const message = createMessage('1');
  await repository.saveWebserviceTasks(
    [{ taskType: 'any', parameters: {} }],
    [repository.saveMessageSql(message)],
  );
  message.subject = 'later';
  await repository.saveSingleMessage(message);
  expect((await repository.loadMessengerData()).messages).toMatchObject([{ dbId: 1, subject: 'later' }]);
});

test('only unread messages of dispatchers count, and messages are deleted by type of sender or recipient', async () => {
  const priorities = ['', 'NORMAL', 'EMERGENCY', 'IMPORTANT', 'URGENT'] as MessagePriority[];
  const all = priorities.map((priority, index) => createMessage(String(index), { priority }));
  all[1].currentStatus.read = true;
  all[3].sender.driverNo = '7';
  all[4].recipient.vehicleNo = '8';
  await repository.saveMessageSet(createSet(...all));
  expect(await repository.retrieveNumberOfUnreadMessages()).toEqual({
    normal: 2,
    important: 0,
    emergency: 1,
  });
  expect(await repository.deleteAllMessagesForSenderType([])).toEqual([]);
  expect(await repository.deleteAllMessagesForSenderType(['device', 'comObj'])).toEqual([]);
  expect((await repository.deleteAllMessagesForSenderType(['vehicle', 'driver'])).sort()).toEqual(['3', '4']);
  expect((await repository.loadMessengerData()).messages).toHaveLength(3);
});
