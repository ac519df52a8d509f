import { beforeEach, expect, test, vi } from 'vitest';
import { provideServices } from '../application/providedServices';
import { Container } from '../core/dependencyInjection';
import { TachoArchiveComment } from '../model/data/tachoArchiveComment';
import { TachoArchiveDriverEvent } from '../model/data/tachoArchiveDriverEvent';
import { TachoArchiveFault } from '../model/data/tachoArchiveFault';
import { TachoArchiveInstruction } from '../model/data/tachoArchiveInstruction';
import { TachoArchiveAppointment, TachoArchiveOrganizerTask } from '../model/data/tachoArchiveOrganizerTask';
import { TachoArchiveViolation } from '../model/data/tachoArchiveViolation';
import { Model } from '../model/model';
import { startRegistration } from '../model/registration/testing/startRegistration';
import { startTestBackend } from '../model/webservice/testing/startTestBackend';
import { TachoArchiveLogVm } from './tachoArchiveLogVm';

provideServices();

const make = <T>(type: new () => T, hash: string, day: number, members: object = {}): T => {
  const timestamp = day ? `2027-01-0${day}T12:00:00Z` : undefined;
  return Object.assign(new type() as object, { hash, timestamp, ...members }) as T;
};
const read = { readTimestamp: '2027-01-09T12:00:00Z' };

let app: Awaited<ReturnType<typeof startRegistration>>;
let vm: TachoArchiveLogVm;

const sendInsertComment = vi.fn(async () => undefined);

beforeEach(async () => {
  vi.useRealTimers();
  await startTestBackend();
  app = await startRegistration(undefined, { sendInsertComment });
  await app.registration.setRegistration('12', '', 'V1', '', '7', '', '', '', 'B1');
  vm = new TachoArchiveLogVm({ subscriptions: [] });
});

const save = (lists: Parameters<typeof app.registration.saveTachoArchiveLogData>[0]) =>
  app.registration.saveTachoArchiveLogData(lists);
const shown = () => vm.tachoArchiveEntryList().map(({ hash }) => hash);

test('the driver can go through all entries in the order of time, or only through unread ones', async () => {
  await save({
    instructionList: [
      make(TachoArchiveInstruction, 'I1', 1),
      make(TachoArchiveInstruction, 'I3', 3, read),
      make(TachoArchiveInstruction, 'I5', 5),
    ],
    violationList: [make(TachoArchiveViolation, 'V0', 0), make(TachoArchiveViolation, 'V4', 4)],
  });
  expect(shown()).toEqual(['I5', 'V4', 'I3', 'V0', 'I1']);
  vm.oldestEntryFirst(true);
  expect(shown()).toEqual(['I1', 'I3', 'V4', 'V0', 'I5']);
  expect([vm.selectFirstNew(), vm.activeDataHash()]).toEqual([true, 'I1']);
  expect([vm.selectNextNew(), vm.activeDataHash()]).toEqual([true, 'I5']);
  expect([vm.selectNextNew(), vm.selectNext(), vm.activeDataHash()]).toEqual([false, false, 'I5']);
  expect([vm.selectPrev(), vm.activeData()!.hash]).toEqual([true, 'V0']);
});

test('a read instruction stays read, even if it is the only one', async () => {
  await save({ instructionList: [make(TachoArchiveInstruction, 'I1', 1)] });
  vm.selectFirst();
  await vm.markInstructionAsRead();
  expect([vm.tachoArchiveUnreadInstructionList(), vm.activeData()!.hash]).toEqual([[], 'I1']);
  expect(vm.getInstructionsCntForStatus('READ')).toBe(1);
  const { registration } = await startRegistration(app.plugin);
  expect(registration.getTachoArchiveLogInstructions()).toMatchObject([{ status: 'READ' }]);
});

test('events that the driver has just reported can be selected one by one', async () => {
  await save({
    driverEventList: [make(TachoArchiveDriverEvent, '', 1), make(TachoArchiveDriverEvent, '', 2)],
  });
  const days: number[] = [];
  for (let found = vm.selectFirst(); found; found = vm.selectNext())
    days.push(vm.activeData()!.timestamp.date());
  expect(days).toEqual([2, 1]);
  vm.activeData(undefined);
  expect(vm.activeData()).toBeUndefined();
});

test('a comment is sent with its entry; faults have no comments', async () => {
  const appointment = Object.assign(new TachoArchiveAppointment(), { id: 'O1' });
  await save({
    organizerTaskList: [make(TachoArchiveOrganizerTask, 'O1', 1, { id: 5, appointmentList: [appointment] })],
    faultList: [make(TachoArchiveFault, 'F2', 2)],
    violationList: [make(TachoArchiveViolation, 'V3', 3)],
  });
  for (let found = vm.selectFirst(); found; found = vm.selectNext()) {
    vm.commentText(vm.activeDataHash() === 'O1' ? '' : 'Traffic jam');
    await vm.generateNewComment();
  }
  expect(sendInsertComment.mock.calls).toEqual([
    ['violation', 'V3', undefined, 'Traffic jam', undefined],
    ['organizerTask', '', 'O1', 'photo', undefined],
  ]);
  expect(vm.commentsForActiveEntry().map(({ text }) => text)).toEqual(['Traffic jam', 'photo']);
  const [task] = vm.tachoArchiveOrganizerTaskList();
  expect(vm.getAppointmentColor(task!)).toBe('mox-text');
  expect(vm.getAppointmentColor(new TachoArchiveOrganizerTask())).toBe('mox-text');
});

test('comments are requested until they have arrived or the module ends', async () => {
  const commented = { commentHashes: ['C1', 'unknown'] };
  await save({
    violationList: [make(TachoArchiveViolation, 'V3', 3, commented)],
    commentList: [make(TachoArchiveComment, 'C1', 3, { text: 'Why?' })],
  });
  vm.selectFirst();
  vi.useFakeTimers();
  const ask = vi
    .spyOn(Container.get(Model), 'getTachoArchiveCommentsForItem')
    .mockRejectedValueOnce(null)
    .mockResolvedValue();
  vm.startDelayCommentReqTimer();
  await vi.advanceTimersByTimeAsync(60_000);
  expect(ask.mock.calls).toEqual([
    ['violation', 'V3', 0],
    ['violation', 'V3', 0],
  ]);
  expect(vm.commentsForActiveEntry().map(({ text }) => text)).toEqual(['Why?']);
  vm.startDelayCommentReqTimer();
  vm.destroy();
  await vi.advanceTimersByTimeAsync(60_000);
  expect(ask).toHaveBeenCalledTimes(2);
});
