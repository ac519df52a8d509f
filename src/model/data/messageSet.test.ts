/*
 * Checks how a message set groups messages, when it tells its listeners of a change, how it
 * applies read receipts, and what an attachment derives from its content type and name. The sets
 * are filled through addMessage, which puts each new message first, so the expected lists run from
 * the last message added to the first.
 */
import { describe, expect, test } from 'vitest';
import { moment } from '../../core/date';
import { Message } from './message';
import { MessageAttachment } from './messageAttachment';
import { MessageSet } from './messageSet';

/**
 * Moment counts months from zero in this array form, so day 1 is 1 March 2024.
 */
function message(messageId: string, day: number, messageThreadId = ''): Message {
  return Object.assign(new Message(), { messageId, messageThreadId, dateTime: moment([2024, 2, day]) });
}

describe('messages are grouped into threads', () => {
  const messages = () => [message('a', 1, 'x'), message('b', 1), message('c', 2, 'x'), message('d', 2)];
  // By thread, a opens thread x, b opens its own, c goes in front of a, and d opens its own. The
  // mode 1 is the same as "thread", while 3 and undefined match no mode and fall back to the date.
  test.each([
    ['none', [['d', 'c', 'b', 'a']]],
    ['thread', [['d'], ['b'], ['c', 'a']]],
    [
      'date',
      [
        ['d', 'c'],
        ['b', 'a'],
      ],
    ],
    [1, [['d'], ['b'], ['c', 'a']]],
    [
      3,
      [
        ['d', 'c'],
        ['b', 'a'],
      ],
    ],
    [
      undefined,
      [
        ['d', 'c'],
        ['b', 'a'],
      ],
    ],
  ])('by the mode %s', (mode, threads) => {
    const set = new MessageSet(mode);
    for (const added of messages()) set.addMessage(added);
    expect(set.threads().map((thread) => thread().map(({ messageId }) => messageId))).toEqual(threads);
    // The flat list does not depend on the mode.
    expect(set.messages.map(({ messageId }) => messageId)).toEqual(['d', 'c', 'b', 'a']);
  });
});

test('listeners are called once for each message, before it is added to the lists', () => {
  const set = new MessageSet('none');
  const heard: unknown[] = [];
  // Noting the length shows the order: 0 for a, then 1 for b. The second a has a known ID, so
  // addMessage returns before it dispatches.
  set.beforeChangeEvent.add(({ type }) => heard.push([type, set.messages.length]));
  for (const id of ['a', 'b', 'a']) set.addMessage(message(id, 1));
  expect(heard).toEqual([
    ['addThread', 0],
    ['addMessage', 1],
  ]);
});

test('a read receipt notes who has read a message, and when', () => {
  const [set, answer] = [new MessageSet(), new MessageSet()];
  set.addMessage(message('a', 1));
  const receipt = { handleId: 1, dateTime: '2024-03-05T10:00:00.000Z', user: 'Dispatcher' };
  answer.metaSync = [
    { ...receipt, messageId: 'unknown' },
    { ...receipt, messageId: 'a' },
  ];
  // The receipt for an unknown message is skipped, and the next one still applies. mergeSync
  // assigns only the reader and the time, so the message itself has to set `changed`.
  set.mergeSync(answer);
  expect(set.messages[0]).toMatchObject({ lastReader: 'Dispatcher', changed: true });
  expect(set.messages[0]?.lastReadDateTime.toISOString()).toBe(receipt.dateTime);
});

// With UNSPECIFIED the extension decides, in upper or lower case, and "docx" without a dot has
// none. Any other content type here takes precedence over the name.
test.each([
  [
    'UNSPECIFIED',
    'a.DOCX',
    'Word',
    'application/vnd.openxmlformats-officedocument.wordprocessingml.document',
  ],
  ['UNSPECIFIED', 'a.pdf', 'unknown', 'application/octet-stream'],
  ['UNSPECIFIED', 'docx', 'unknown', 'application/octet-stream'],
  ['IMAGE_PNG', 'a.doc', 'Image', 'image/png'],
  ['IMAGE_WEBP', '', 'Image', 'application/octet-stream'],
])('an attachment %s "%s" has type %s and MIME type %s', (contentType, name, type, mimeType) => {
  const attachment = Object.assign(new MessageAttachment(), { contentType, name, data: 'aGk=' });
  expect([attachment.getType(), attachment.getMimeType()]).toEqual([type, mimeType]);
  const url = attachment.toBase64URL();
  attachment.data = url;
  // Data that is a data URL already must not get a second prefix, and must still give the same
  // bytes.
  expect(attachment.toBase64URL()).toBe(url);
  expect([...attachment.toUint8Array()]).toEqual([104, 105]);
});
