// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest';
import { moment } from '../core/date';
import { Container } from '../core/dependencyInjection';
import { MdSettings } from '../masterData/mdSettings';
import { TruckInfoModule } from '../model/box/truckInfoModule';
import { ComObject } from '../model/data/comObject';
import { Image } from '../model/data/image';
import { Message } from '../model/data/message';
import { MessageSet } from '../model/data/messageSet';
import { Model } from '../model/model';
import type { MessengerVm } from './messengerVm';
import { faults } from './testing/faults';
import { clearPages, openPage } from './testing/openPage';

const model = Container.get(Model);
const settings = Container.get(MdSettings);

let messenger: MessengerVm;

function open(senderType = 'comObj', speechOutput = {}) {
  settings.setTemporarySettings({ core: { messenger: { senderType, speechOutput, threadMode: 'none' } } });
  clearPages();
  const page = openPage('<textarea></textarea><input type="number">');
  messenger = page.vm.messenger;
  return page;
}

beforeEach(() => {
  vi.clearAllMocks();
  vi.spyOn(model, 'createNewMessage').mockResolvedValue();
});

const write = (messageId: string, deviceId = '', flags: { read?: boolean; received?: boolean } = {}) => {
  const message = Object.assign(new Message(), { messageId, dateTime: moment() });
  message.sender.deviceId = deviceId;
  Object.assign(message.currentStatus, flags);
  return message;
};

const setOf = (...messages: Message[]) => {
  const set = new MessageSet('none');
  for (const message of messages) set.addMessage(message);
  return set;
};

const idsOf = ({ messages }: MessageSet) => messages.map(({ messageId }) => messageId);

test('a message has the sender that the settings select, or else the device', async () => {
  const { registration } = open().vm;
  registration.deviceId('4711');
  registration.branch('12');
  expect(messenger.allowCreateNewMessage()).toBe(false);
  await messenger.createNewMessage();
  registration.comObj(new ComObject({ branch: '12' }));
  expect(messenger.allowCreateNewMessage()).toBe(true);
  const photo = Object.assign(new Image(), { content: 'data:image/png;base64,QUJD', subject: 'Ramp' });
  await messenger.createNewMessage(write('N1'), [{ images: () => [photo, photo] }]);
  const [first, second] = vi.mocked(model.createNewMessage).mock.calls.map(([message]) => message);
  expect([first!.sender.deviceId, second!.sender.deviceId, second!.sender.comObj.comId]).toEqual([
    '4711',
    '',
    'B12',
  ]);
  expect(first!.origin).toMatchObject({ deviceId: '4711', branch: '12' });
  expect(first!.currentStatus.dateTime.isValid()).toBe(true);
  expect(second!).toMatchObject({ inReplyToId: 'N1' });
  expect(second!.attachmentList.map(({ contentType, data }) => contentType + data)).toEqual([
    'IMAGE_PNGQUJD',
    'IMAGE_PNGQUJD',
  ]);
});

test('the mailing list has each address once, and none that the settings exclude', async () => {
  open();
  vi.spyOn(model, 'requestMailingList').mockResolvedValue(['A', 'B', 'C']);
  const read = async (mailingList: string) => {
    settings.setTemporarySettings({ core: { messenger: { mailingList } } });
    await messenger.requestMailingList();
    return messenger.mailingList();
  };
  expect(await read("['SERVER_LIST', '-B', 'C', 'D']")).toEqual(['A', 'C', 'D']);
  expect(await read("['D']")).toEqual(['D']);
  expect(await read('[')).toEqual([]);
  expect(faults()).toEqual([expect.stringContaining('mailingList Syntax: ')]);
});

test('only messages from others are marked as received, with the data of the vehicle', async () => {
  const { registration } = open().vm;
  registration.deviceId('4711');
  const mark = vi.spyOn(model, 'markMessagesAsReceived').mockResolvedValue();
  await messenger.markMessagesAsReceived(setOf(write('own', '4711'), write('old', '', { received: true })));
  expect(mark).not.toHaveBeenCalled();
  vi.spyOn(Container.get(TruckInfoModule), 'currentMileage').mockReturnValue(120_000);
  await messenger.markMessagesAsReceived(setOf(write('1'), write('own', '4711'), write('2')));
  const [received] = mark.mock.calls[0]!;
  expect(idsOf(received)).toEqual(['2', '1']);
  expect(received.messages[0]!.currentStatus.addInfo).toMatchObject({ mileage: 120_000, geoPos: null });
});

test('the shown set of messages receives new ones until another set is shown', () => {
  const { module } = open();
  const sets = [setOf(write('1')), setOf(write('2', '', { read: true }), write('3'))];
  const [first, second] = sets as [MessageSet, MessageSet];
  const followed = new Set<MessageSet>();
  vi.spyOn(model, 'subscribeForMessengerChanges').mockImplementation((set) => void followed.add(set));
  vi.spyOn(model, 'unsubscribeForMessengerChanges').mockImplementation((set) => void followed.delete(set));
  const isFollowed = () => sets.map((set) => followed.has(set));
  for (const set of sets) messenger.setData(set);
  expect(isFollowed()).toEqual([false, true]);
  const news = write('4');
  second.addMessage(news);
  messenger.setActiveEntry(first.messages[0]!);
  messenger.setActiveEntry(news);
  expect([first.messages[0], news].map((message) => message as object)).toMatchObject([
    { meta: { active: expect.any(Function) } },
    { meta: { active: expect.any(Function) } },
  ]);
  expect(messenger.activeData()!.meta!.active()).toBe(true);
  expect([messenger.selectNextNew(), messenger.activeData()!.messageId]).toEqual([true, '3']);
  expect([messenger.selectNextNew(), messenger.activeData()!.messageId]).toEqual([false, '3']);
  expect([messenger.selectLast(), messenger.activeData()!.messageId]).toEqual([true, '2']);
  second.findByMessageId('3')!.currentStatus.deleted = true;
  expect([messenger.selectPrev(), messenger.activeData()!.messageId]).toEqual([true, '4']);
  expect([messenger.selectNextNew(), messenger.activeData()!.messageId], 'deleted').toEqual([false, '4']);
  module.destroy();
  expect(isFollowed()).toEqual([false, false]);
});

test('a scan is inserted into the focused field, and the page is notified', () => {
  const { find } = open();
  const [text, number] = [find('textarea') as HTMLTextAreaElement, find('input') as HTMLInputElement];
  const heard = vi.fn();
  text.addEventListener('input', heard);
  messenger.scanDone({ data: '1' });
  text.value = 'Box is lost';
  text.focus();
  text.setSelectionRange(0, 0);
  messenger.scanDone({ data: 'My ' });
  text.setSelectionRange(7, 9);
  messenger.scanDone({ data: '4711 was' });
  expect([text.value, text.selectionStart]).toEqual(['My Box 4711 was lost', 15]);
  expect(heard).toHaveBeenCalledTimes(2);
  number.value = '12';
  number.focus();
  messenger.scanDone({ data: '34' });
  expect(number.value).toBe('1234');
});

test('the parts of a message that the settings select are read aloud', async () => {
  const { vm } = open('device', { sender: true, subject: false, text: true });
  const speak = vi.spyOn(vm, 'speak').mockResolvedValue();
  await messenger.speechOuput();
  const message = Object.assign(write('1'), { subject: 'Gate', msgText: 'Gate 3' });
  message.sender.user = 'Eva';
  messenger.activeData(message);
  await messenger.speechOuput();
  expect(speak.mock.calls).toEqual([['messengerView.sender: Eva\n\nmessengerView.textBody: Gate 3\n\n']]);
  expect(messenger.formatPreviousMessage('one\ntwo')).toBe('\n\n> one\n> two');
  expect(messenger.getDocScannerKeywordLine('Hello\n  #docscanner: CMR \nBye')).toBe('#docscanner: CMR\n');
});
