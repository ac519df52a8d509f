/*
 * Runs devices against a test back-end and compares what the driver sees with what the mailbox of
 * the back-end holds. Messages come in through `fetchMessages`, while marks, answers and
 * activities go out through the queue, so many tests run the queue before they look at the flags.
 * Several tests start a second device on the same database plugin, which stands for a restart of
 * the app. Others prepare bad answers of the back-end to see which requests are dropped, repeated
 * or bypassed.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { createSqlitePlugin } from '../../../platform/testing/sqlite';
import { Container } from '../../core/dependencyInjection';
import { MdSettings } from '../../masterData/mdSettings';
import { Message } from '../data/message';
import { MessageSet } from '../data/messageSet';
import { OnlineTaskCategory } from '../onlineTaskCategory';
import { KillableRun } from '../repository/testing/killableRun';
import { startDevice } from '../testing/startDevice';
import { make } from '../webservice/testing/requestTools';
import { startTestBackend } from '../webservice/testing/startTestBackend';

const MARKS = 'Messenger/json/SetTextMessageStatusOrSynchronization';
const ACTIVITY = 'Activities/json/SetActivityStatus';

const textsOf = ({ messages }: MessageSet) => messages.map(({ subject }) => subject);

test('a driver gets, answers and deletes messages, and the dispatchers see that', async () => {
  const backend = await startTestBackend();
  const { mailbox } = backend.state;
  mailbox.write('Stau', 'Bitte über die B7 fahren.');
  const sameMoment = new Date().toISOString();
  // With equal times, the time cannot decide the order. The lists below still have to show "Stau",
  // which was written last, before "Tor 3".
  for (const { MessageData } of mailbox.messages) MessageData.DateTime = sameMoment;
  const { model, repository } = await startDevice();
  const counts: number[] = [];
  model.unreadMsgCntChangedEvent.add(({ normal }) => counts.push(normal));
  const shown = new MessageSet('none');
  model.subscribeForMessengerChanges(shown);

  const update = async () => model.messenger.fetchMessages(false, [], true);
  const news = await update();
  expect([textsOf(news), textsOf(shown)]).toEqual([
    ['Stau', 'Tor 3'],
    ['Stau', 'Tor 3'],
  ]);
  // The messages are not marked as received until the next step, so it is enough that the device
  // has stored them.
  expect(textsOf(await update()), 'they are known already').toEqual([]);
  await model.markMessagesAsReceived(news);
  const [first, second] = news.messages as [Message, Message];
  await model.markMessageAsRead(first);

  const answer = make(Message, { subject: 'Re: Stau', inReplyToId: first.messageId, messageThreadId: 'N2' });
  answer.sender.deviceId = '4711';
  await model.createNewMessage(answer);
  expect(textsOf(shown)).toEqual(['Re: Stau', 'Stau', 'Tor 3']);
  mailbox.read(answer.messageId, 'Eva');
  await update();
  // The fetch has to update the very object that the test created, not just a stored copy.
  expect(answer.lastReader).toBe('Eva');
  expect((await update()).metaSync, 'it was confirmed').toBeUndefined();

  await model.markMessageAsDeleted(first);
  await model.markMessagesAsDeleted(model.messenger.makeMessageSet([second, answer]));
  await model.webserviceQueue.run();
  // The mailbox keeps the order of writing: "Tor 3", "Stau", then the answer. "Tor 3" was deleted
  // unread, and the answer was never received, because it comes from this device.
  expect(mailbox.messages.map(({ flags }) => flags.join(' '))).toEqual([
    'RECEIVED DELETED',
    'RECEIVED READ DELETED',
    'DELETED',
  ]);
  // Two unread messages arrive, one is read, and the other is deleted unread. Deleting the read
  // message and the driver's own answer adds no further count.
  expect(counts).toEqual([2, 1, 0]);
  expect(textsOf(await model.getMessengerData())).toEqual([]);
  expect(await repository.loadAllWebserviceData()).toEqual({});
});

test('dispatchers see which messages have arrived, even if the app has ended before it could confirm them', async () => {
  const backend = await startTestBackend();
  const { mailbox } = backend.state;
  const flagsOf = () => mailbox.messages.map(({ flags }) => flags.join(' '));
  const { model, repository } = await startDevice();
  const fetch = async () => {
    const news = await model.messenger.fetchMessages(false, [], true);
    await model.webserviceQueue.run();
    return textsOf(news);
  };
  // The message was stored, but the app ended before it could confirm that.
  const answer = await model.webService.getMessengerDataForSenderType(
    '',
    model.registration.getRegistration(),
    [],
    true,
  );
  await repository.saveMessagesFromServer(answer);
  mailbox.write('Stau', 'Bitte über die B7 fahren.');
  expect(await fetch()).toEqual(['Stau']);
  // Both messages are confirmed, although the fetch returned just the new one. So the confirmation
  // must also cover messages that were stored earlier.
  expect(flagsOf()).toEqual(['RECEIVED', 'RECEIVED']);
  expect(await fetch()).toEqual([]);
});

test('a new message is both stored and sent, or neither, wherever the app is killed', async () => {
  // Each round lets the app live for one call longer. The loop ends with the first round that
  // survives, so every point before that has been tried.
  for (let callsToLive = 1; ; callsToLive++) {
    const backend = await startTestBackend();
    const plugin = createSqlitePlugin();
    const killable = new KillableRun(plugin);
    // This start uses the plain plugin, so that the killable run begins with a database that has
    // already been set up.
    await startDevice(plugin);
    const survived = await killable.survives(callsToLive, async () => {
      const { model } = await startDevice(killable.plugin);
      await model.createNewMessage(make(Message, { subject: 'Panne' }));
      await model.webserviceQueue.run();
    });
    const { model } = await startDevice(plugin);
    await model.webserviceQueue.run();
    // The first message is skipped, because the mailbox contains it from the start and this device
    // has not fetched it.
    const arrived = backend.state.mailbox.messages.slice(1).map(({ MessageData }) => MessageData.Subject);
    // Both sides must be empty or both contain "Panne" once; a message sent twice fails too. The
    // number of calls is included so that a failure shows its round.
    expect([callsToLive, arrived]).toEqual([callsToLive, textsOf(await model.getMessengerData())]);
    await backend.close();
    if (survived) break;
  }
});

test('a refused status of a message does not block later requests', async () => {
  const backend = await startTestBackend();
  const { model, waiting } = await startDevice();
  const news = await model.messenger.fetchMessages(false, [], true);
  await model.webserviceQueue.run();
  // The refusal never ends, so the queue can become empty only by giving up the refused request.
  backend.prepare(MARKS, { statusName: 'InvalidData' }, Number.POSITIVE_INFINITY);
  await model.markMessageAsRead(news.messages[0]!);
  await model.activities.report({ value: 'DRV', timestamp: new Date().toISOString() });
  await model.webserviceQueue.run();
  expect(await waiting()).toEqual([]);
});

test.each([
  ['is cut', '{"ResponseData":{"Sta'],
  ['is empty', ''],
  ['is that of a portal', '<html>Please log in</html>'],
  ['comes from somebody else', '{"ResponseData":{}}'],
])('the office sees what a driver has read, even if an answer %s', async (_, page) => {
  const backend = await startTestBackend();
  const plugin = createSqlitePlugin();
  const { model, queueModel } = await startDevice(plugin);
  const news = await model.messenger.fetchMessages(false, [], true);
  await model.webserviceQueue.run();
  backend.prepare(MARKS, { page });
  await model.markMessageAsRead(news.messages[0]!);
  // Unlike a refusal, an unreadable answer does not settle the request. The run fails, and the
  // request has to survive until the restart.
  await expect(model.webserviceQueue.run()).rejects.toThrow('RESPONSE_ERROR');
  // A restart ends the pause of the queue.
  await (await startDevice(plugin)).model.webserviceQueue.run();
  expect(backend.state.mailbox.messages[0]!.flags).toEqual(['RECEIVED', 'READ']);
  expect(queueModel.failedCalls).toEqual([]);
});

test.each([
  ['is refused', { statusName: 'InvalidData' }],
  ['gets through no gateway', { httpStatus: 504 }],
])('new messages reach the driver even if an earlier request %s', async (_, failure) => {
  const backend = await startTestBackend();
  const { mailbox } = backend.state;
  const { model } = await startDevice();
  const fetch = async () => textsOf(await model.messenger.fetchMessages(false, [], true));
  const known = await model.messenger.fetchMessages(false, [], true);
  backend.prepare(ACTIVITY, failure, Number.POSITIVE_INFINITY);
  await model.activities.report({ value: 'DRV', timestamp: new Date().toISOString() });
  await model.markMessagesAsDeleted(known);
  mailbox.write('Stop at once', 'Your load is leaking.');
  // The back-end does not know that the device has the other messages.
  for (const message of mailbox.messages) message.flags = [];
  // With its flags cleared, "Tor 3" looks new to the back-end. Only what the device remembers of
  // the deletion can keep it away.
  expect(await fetch(), 'a deleted message does not come back').toEqual(['Stop at once']);
  expect(textsOf(await model.getMessengerData())).toEqual(['Stop at once']);
  // In the same situation `requestMessengerData` rejects, so callers must not expect it to
  // tolerate failures as `fetchMessages` does.
  await expect(model.requestMessengerData(false, [])).rejects.toThrow();
});

test('messages from training mode are deleted when it ends', async () => {
  const backend = await startTestBackend();
  const { model, queueModel } = await startDevice();
  const settings = Container.get(MdSettings);
  // The copy is made while the mailbox holds just "Tor 3", so messages written later do not get
  // into the training data.
  const messages = [...backend.state.mailbox.messages];
  settings.overrideSettings({
    masterData: {
      trainingData: { trainingDataMessages: { data: { Response: { TextMessages: messages } } } },
    },
  });
  onTestFinished(() => settings.overrideSettings(null));
  const play = async (isTraining: boolean, subject: string) => {
    queueModel.isTraining = isTraining;
    model.webService.setTrainingMode(isTraining);
    await model.messenger.fetchMessages(false, [], true);
    await model.createNewMessage(make(Message, { subject }));
    return textsOf(await model.getMessengerData()).sort();
  };
  expect(await play(false, 'Panne')).toEqual(['Panne', 'Tor 3']);
  await model.repository.backUpRealData();
  // The real messages stay visible during the training. "Tor 3" appears twice, once as the real
  // message and once from the training data.
  expect(await play(true, 'Practice')).toEqual(['Panne', 'Practice', 'Tor 3', 'Tor 3']);
  await model.repository.restoreRealData(OnlineTaskCategory.CATEGORY_REAL_TOURS);
  // Restoring removes "Practice" and the second "Tor 3", but keeps "Panne" from before the backup.
  expect(await play(false, 'Stau')).toEqual(['Panne', 'Stau', 'Tor 3']);
});

test('the period in which messages are requested ends with the present day', async () => {
  // Months count from 0, so this is 20 December. Only `Date` is faked, because the start of the
  // device may need timers that really run.
  vi.useFakeTimers({ now: new Date(2026, 11, 20, 15), toFake: ['Date'] });
  const settings = Container.get(MdSettings);
  onTestFinished(() => {
    vi.useRealTimers();
    settings.overrideSettings(null);
  });
  const { model } = await startDevice();
  expect(model.messenger.getMessagePeriod()).toBeNull();
  settings.overrideSettings({ core: { messenger: { requestPeriod: 7 } } });
  const { from, to } = model.messenger.getMessagePeriod()!;
  // The end is the midnight after the present day, and the start is 7 days earlier. So the present
  // day counts as one of the 7 days.
  expect([from, to].map((time) => time.format('DD.MM. HH:mm'))).toEqual(['14.12. 00:00', '21.12. 00:00']);
});
