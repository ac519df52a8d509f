// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest';
import type { Backend } from '../../../backend/backend';
import { Model as Contract } from '../../contracts/model';
import { Container } from '../../core/dependencyInjection';
import type { Model } from '../model';
import { onlineTaskRules } from '../onlineTaskRules';
import { startRegistration } from '../registration/testing/startRegistration';
import { QueueValues } from '../sending/queueValues';
import { modelWith } from '../testing/modelWith';
import { startTestBackend } from '../webservice/testing/startTestBackend';
import { WebService } from '../webservice/webservice';

const ARCHIVE = 'Ddd/json/GetTachoArchivLog';
const STATUS = 'Ddd/json/SetInstructionStatus';
/**
 * With both times given and `updateOnly` false, an answer counts as complete and replaces the
 * stored archive.
 */
const PERIOD = ['2027-01-01T00:00:00Z', '2027-02-01T00:00:00Z'] as const;

let backend: Backend;
let model: Model;

/**
 * One log entry holds an instruction for each hash. Without hashes the list of entries is empty,
 * as when the back-end has nothing new.
 */
const answer = (...Hashes: string[]) => ({
  answer: {
    Response: {
      ArchiveLogEntries: Hashes.length ? [{ Instructions: Hashes.map((Hash) => ({ Hash })) }] : [],
    },
  },
});
const hashes = () => model.registration.getTachoArchiveLogInstructions().map(({ hash }) => hash);

// Each test starts with driver 7 registered, because `requestForDriver` returns without a request
// if there is no driver number. The rules of the online tasks come last, since they are built from
// the finished model.
beforeEach(async () => {
  backend = await startTestBackend();
  const { registration, queue, repository } = await startRegistration();
  await registration.setRegistration('12', '', '', '', '7');
  model = modelWith({
    registration,
    queueValues: Container.get(QueueValues),
    webserviceQueue: queue,
    webService: Container.get(WebService),
    router: { routeTo: vi.fn() },
    geoModule: { currentPosition: () => null },
    lastOnlineState: true,
    getNextDueDateForDriverLicenseCheck: vi.fn(),
    repository,
  });
  Container.provide(Contract, () => model);
  model.onlineTasks.setRules(onlineTaskRules(model));
});

test('an update only adds to the archive, and a whole period replaces it after it has arrived', async () => {
  // The answers are used up in this order, one for each request. The empty one in the middle must
  // not remove instruction 1.
  for (const found of [['1'], [], ['2']]) backend.prepare(ARCHIVE, answer(...found));
  await model.getTachoArchiveLog(true);
  await model.getTachoArchiveLog(true);
  await model.getTachoArchiveLog(true);
  expect(hashes()).toEqual(['1', '2']);

  backend.prepare(ARCHIVE, { httpStatus: 500 });
  backend.prepare(ARCHIVE, answer('3'));
  // The request meets the status 500 first. `fetchTachoArchiveLog` then throws before it saves
  // anything, so the old archive stays until a complete answer is there.
  await expect(model.getTachoArchiveLog(false, ...PERIOD)).rejects.toThrow();
  expect(hashes()).toEqual(['1', '2']);
  // The failed request has remained with the online tasks, including its period. The repetition
  // gets the answer with 3, which replaces 1 and 2.
  await model.onlineTasks.run();
  expect(hashes()).toEqual(['3']);
  // Three updates and the successful repetition each open the route once, even the update without
  // instructions. The failed attempt ended before it got there.
  expect(model.router.routeTo).toHaveBeenCalledTimes(4);
});

test('an instruction is confirmed once, and comments are added to their entries', async () => {
  // No answer is prepared here, so the test back-end sends its own data, with the instruction I1,
  // the violation V1 and the organizer task 17 that are used below.
  await model.getTachoArchiveLog(false);
  const [instruction] = model.registration.getTachoArchiveLogInstructions();
  expect(instruction.status).toBe('RECEIVED');
  // The confirmation goes through the webservice queue, so it may reach the back-end later than
  // the archive is stored.
  await expect
    .poll(() => backend.state.entries[STATUS])
    .toEqual([expect.objectContaining({ InstructionHashes: ['I1'], Status: 'RECEIVED' })]);

  const signalled = vi.fn();
  model.registration.tachoArchiveLogChangedEvent.add(signalled);
  await model.getTachoArchiveCommentsForItem('violation', 'V1', 0);
  // An organizer task is found by its id, compared as the text "17", so the hash may stay empty.
  await model.getTachoArchiveCommentsForItem('organizerTask', '', 17);
  // No stored event has this hash. `updateCommentHashesForItem` returns the answer unchanged,
  // nothing is saved, and the event is signalled only for the two calls before.
  await model.getTachoArchiveCommentsForItem('event', 'gone', 0);
  expect(signalled).toHaveBeenCalledTimes(2);
  const { violationList, organizerTaskList } = model.registration.getDriver().tachoArchiveLog!;
  expect([violationList, organizerTaskList].flat().map(({ commentHashes }) => commentHashes)).toEqual([
    ['C1'],
    ['C1'],
  ]);
});

test('nothing is requested without a driver, and answers for another driver are ignored', async () => {
  const { registration } = model;
  // Not awaited, so that the driver changes while the requests are under way. Both have already
  // noted driver 7, and `isDriver` rejects their answers once 8 is registered.
  const answers = [model.checkDriverLicenseTask(), model.getTachoArchiveLog(false)];
  await registration.setRegistration('12', '', '', '', '8');
  await Promise.all(answers);
  expect(registration.getDriverLicenseCheckSeverity()).toBeNull();
  expect(hashes()).toEqual([]);
  // The same request for driver 8 does store a result, which shows that the null above came from
  // ignoring the answer and not from a lack of data.
  await model.checkDriverLicenseTask();
  expect(registration.getDriverLicenseCheckSeverity()).toBe('WARNING');

  // Without a driver number, `requestForDriver` ends before it reaches the online tasks. The
  // recorded requests are cleared first, so that earlier ones don't count.
  await registration.setRegistration('12');
  backend.requests.length = 0;
  await Promise.all([model.checkDriverLicenseTask(), model.getTachoArchiveLog(false)]);
  expect(backend.requests).toEqual([]);
});

test('a signed instruction stays signed, even if the back-end does not know that yet', async () => {
  const { registration } = model;
  registration.model = model;
  // The second and third answers contain instruction 1 again without any marks, like a back-end
  // that has not yet received the signature.
  for (const found of [['1'], ['1', '2'], ['1', '2']]) backend.prepare(ARCHIVE, answer(...found));
  // The first status report fails, so reports are still waiting in the queue while the archive is
  // fetched again.
  backend.prepare(STATUS, { httpStatus: 503 });
  await model.getTachoArchiveLog(true);
  const [instruction] = registration.getTachoArchiveLogInstructions().map((entry) => entry.clone());
  await registration.markInstructionAsRead(instruction!);
  instruction!.signature.signatureData = 'data:image/png;base64,QUJD';
  await registration.markInstructionAsProcessed(instruction!);
  const look = () =>
    registration.getTachoArchiveLogInstructions().map(({ status, readTimestamp, signature }) => {
      return [status, readTimestamp.isValid(), !!signature.signatureData];
    });
  // Instruction 1 keeps its status, read time and signature, because `keepInstructionMarks` gets
  // the answer before it is saved. Instruction 2 is new and is only marked as received.
  const expected = [
    ['PROCESSED', true, true],
    ['RECEIVED', false, false],
  ];
  await model.getTachoArchiveLog(true);
  expect(look()).toEqual(expected);
  // This answer replaces the whole archive, so the marks survive only if they were carried over to
  // the new entries beforehand.
  await model.getTachoArchiveLog(false, ...PERIOD);
  expect(look(), 'the whole period').toEqual(expected);
  await model.webserviceQueue.run();
  const reported = (backend.state.entries[STATUS] as { Status: string; InstructionHashes: string[] }[]).map(
    ({ Status, InstructionHashes }) => `${InstructionHashes} ${Status}`,
  );
  // Instruction 1 arrived three times but is confirmed once: after the first time it has a valid
  // `receivedTimestamp`, and `confirmInstructions` skips it. The reports also keep their order
  // despite the failure.
  expect(reported).toEqual(['1 RECEIVED', '1 READ', '1 PROCESSED', '2 RECEIVED']);
});

test('entries and signatures of the driver are in the archive at once, and are sent to the back-end', async () => {
  backend.prepare(ARCHIVE, answer('1'));
  await model.getTachoArchiveLog(true);
  const { registration } = model;
  registration.model = model;
  await registration.sendInsertDriverEvent(
    { Type: '7', Description: 'Ferry', ShortDescription: 'F', Text: 'On board' },
    'Stormy',
  );
  const [instruction] = registration.getTachoArchiveLogInstructions().map((entry) => entry.clone());
  await registration.markInstructionAsRead(instruction!);
  instruction!.signature.signatureData = 'data:image/png;base64,QUJD';
  await registration.markInstructionAsProcessed(instruction!);
  // An instruction is identified by its hash, so the id is null.
  await registration.sendInsertComment('instruction', '1', null, 'Understood');
  await model.webserviceQueue.run();

  const { entries } = backend.state;
  expect(entries['Ddd/json/InsertDriverEvent']).toMatchObject([
    { Type: '7', Driver: { No: '7' }, Comments: [{ Text: 'Stormy' }] },
  ]);
  // Only the part of the data URL after the comma is sent as the signature.
  expect(entries[STATUS]).toMatchObject([
    { Status: 'RECEIVED' },
    { Status: 'READ', InstructionHashes: ['1'] },
    { Status: 'PROCESSED', Signature: { Data: 'QUJD' } },
  ]);
  expect(entries['Ddd/json/InsertComment']).toMatchObject([{ Instruction: { Hash: '1' } }]);
  // The archive was last fetched before the event was entered, so the event and the new status
  // can't come from an answer of the back-end.
  expect(registration.getTachoArchiveLogDriverEvents()).toMatchObject([{ type: '7', text: 'On board' }]);
  expect(registration.getTachoArchiveLogInstructions()).toMatchObject([{ status: 'PROCESSED' }]);
});
