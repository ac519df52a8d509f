// @vitest-environment jsdom
import { computed, tasks } from 'knockout';
import { beforeAll, beforeEach, expect, test } from 'vitest';
import { moment } from '../core/date';
import { SatisfactionRating } from '../model/data/satisfactionRating';
import type { Job } from '../model/data/task/job';
import { taskLevels } from '../model/data/taskLevel';
import { startTour } from './groupage/testing/startTour';
import type { GroupageVm } from './groupageVm';
import { photoOf } from './image/testing/startCapture';
import { ImageVm } from './imageVm';
import { SignatureVm } from './signatureVm';

const DELIVERY = 'GROUPAGE_SERVICE_DELIVERY';
const NOTE = 'SIGN_ON_SHIPPING_NOTE';

let tour: Awaited<ReturnType<typeof startTour>>;
let groupage: GroupageVm;
let signature: SignatureVm;
let photos: ImageVm;
let jobs: Job[];

beforeAll(async () => {
  // Without this setting `checkSignOnECMR` returns false before it looks at any consignment, and
  // the electronic notes could not be tested.
  tour = await startTour({ settings: { core: { eCMR: { useTransfollowECMR: true } } } });
});

/** Opens a stop with three consignments, which are delivered and have to be signed for. */
beforeEach(async () => {
  groupage = tour.openModule();
  await groupage.getData('tra', 'T4711-1', taskLevels);
  const delivered = { base: { orderState: 1100 }, flags: { signature: 'mandatory', signer: 'mandatory' } };
  const asking = { ...delivered, flags: { satisfactionRating: { acquire: 'call' } } };
  // C50, C55 and S27 share the same requirements, so a change between them does not alter whether
  // a signature is needed.
  groupage.mdStatus.setData({
    [DELIVERY]: { JOB: { status: { C50: delivered, C55: delivered, S27: delivered, ASK: asking } } },
  });
  jobs = [...groupage.data().job()] as Job[];
  for (const job of jobs) {
    groupage.setStatus(job, moment(), 'C50');
    // Starts each test without requirements of the back-end, so that every count comes from what
    // the test itself adds.
    Object.assign(job.target, { flagList: [], customerRefList: [], satisfactionRating: [] });
  }
  photos = new ImageVm({} as ConstructorParameters<typeof ImageVm>[0]);
  // `photos` is also the `image` of the parent, so the signatures and the tests work on the same
  // photos.
  signature = new SignatureVm({ callParams: {}, groupage, image: photos });
  // Expressions of the settings read `groupage` from the view model of the module.
  Object.assign(groupage.baseVm, { groupage });
});

/**
 * One row per consignment: its status, its flags and the number of its photos, such as `['S27',
 * 'DEPOSIT_PERMISSION', 2]`.
 */
const look = () =>
  jobs.map(({ currentStatus: { value, flagList, image } }) => [value, ...flagList, image.length]);
/**
 * Replaces the flags of all consignments, so those outside `of` lose an earlier demand.
 * `demand('', [])` therefore clears everything.
 */
const demand = (flag: string, of: Job[]) => {
  for (const job of jobs) job.target.flagList = of.includes(job) ? [flag] : [];
};

test('if the customer comes after all, the permission to leave the goods is deleted with its photos', () => {
  signature.checkDepositFlag(jobs);
  // `showDepositCB` is still "off", so the call neither ticks the checkbox nor touches the
  // consignments.
  expect([signature.depositFlag(), look()[0]]).toEqual([false, ['C50', 0]]);

  signature.showDepositCB('user');
  groupage.signerName('Linde');
  signature.checkDepositFlag(jobs);
  expect([signature.depositFlag(), groupage.signerName()]).toEqual([true, '']);
  // Only the first photo has the flag as its content type. The second must outlast the flag, so
  // the count later falls from 2 to 1, not to 0.
  for (const { currentStatus } of jobs)
    currentStatus.image = [photoOf('DEPOSIT_PERMISSION', ''), photoOf('DAMAGE', '')];
  expect(look()).toEqual(jobs.map(() => ['S27', 'DEPOSIT_PERMISSION', 2]));
  expect(signature.allowSignatureNext(false)).toBe(true);

  // The receipt replaces the deposit: the status goes from S27 to C55, and the old flag disappears
  // together with its photo.
  signature.checkReceiptFlag(jobs);
  expect(look()).toEqual(jobs.map(() => ['C55', NOTE, 1]));
  expect([signature.depositFlag(), signature.receiptFlag()]).toEqual([false, true]);
});

test('the requirements of the back-end for one stop do not apply to the next', () => {
  demand(NOTE, jobs.slice(1));
  // Two of three consignments require the note. That is enough for the plain check, but the
  // "Equal" check needs 3 of 3 and leaves the checkbox unticked.
  expect([signature.checkSignOnShippingNote('job'), signature.shippingNoteCount]).toEqual([true, 2]);
  expect([signature.checkSignOnShippingNoteEqual('job'), signature.receiptFlag()]).toEqual([false, false]);
  // The check also writes: the two consignments that got the flag move to C55, the first stays at
  // C50.
  expect(look().map(([value]) => value)).toEqual(['C50', 'C55', 'C55']);

  demand(NOTE, jobs);
  expect([signature.checkShowSignatureField(), signature.allowSignatureNext()]).toEqual([false, true]);

  demand('', []);
  // `demand` only changes what is required. The flags that earlier checks added to the statuses
  // have to be removed separately.
  signature.removeStatusFlag(jobs, NOTE);
  // The checkbox was ticked for the former demand. It has to be cleared here, or the driver could
  // still leave without a signature.
  expect([signature.checkShowSignatureField(), signature.allowSignatureNext()]).toEqual([true, false]);
  expect(signature.shippingNoteCount).toBe(0);
  groupage.signatureLength(40);
  expect(signature.allowSignatureNext()).toBe(true);
});

test('a page stops updating itself, even if the back-end requires two things at once', () => {
  // An unknown path yields no questions, so the list stays empty. Writing that empty list on every
  // update would be one way to keep the page busy for ever.
  signature.checkpointSettings = { satisfactionRating: { enabled: ['config'], codes: 'nowhere/at/all' } };
  demand(NOTE, jobs);
  // Counts the evaluations. After 50 the bindings stop reading, so an endless update fails the
  // test instead of hanging it.
  let drawn = 0;
  // Each binding of the page is updated separately. If one writes a value, the others are updated again.
  const bind = (read: () => boolean) =>
    computed(() => (drawn++ < 50 ? read() : undefined)).extend({ deferred: true });
  const bindings = [
    bind(() => signature.allowSignatureNext()),
    bind(() => signature.checkShowSignatureField()),
    bind(() => signature.checkShowSignatureCheckbox()),
    bind(() => signature.receiptFlag()),
    bind(() => signature.allowSignatureNext(true, 'job')),
  ];
  const page = () => bindings.map((binding) => binding());
  // Runs the deferred updates at once and returns the evaluations since the last call. The reset
  // gives the next phase its own limit of 50.
  const settle = () => {
    tasks.runEarly();
    const times = drawn;
    drawn = 0;
    return times;
  };
  expect(settle()).toBeLessThan(20);
  expect(page()).toEqual([true, false, true, true, true]);

  // Now every consignment requires both documents. The electronic note wins: the receipt is
  // unticked, its flag is removed and the status returns to C50.
  for (const { target } of jobs) target.setCustomerRefId('CMR_NUMBER', 'E1');
  // Announces a change although `data` still holds the same object, so that the bindings read the
  // consignments again.
  groupage.data.valueHasMutated?.();
  expect(settle()).toBeLessThan(20);
  expect(page()).toEqual([true, false, false, false, true]);
  expect(look()[0]).toEqual(['C50', 'SIGN_ON_ECMR', 0]);
  // Ends the subscriptions, which would otherwise keep reacting to changes.
  for (const binding of bindings) binding.dispose();
});

test('the service is rated before the signature, for the consignments that have questions', () => {
  const codes = 'satisfactionRating/codeGroups/group1';
  const ask = (enabled: string[]) => {
    // Questions are only collected while the list is empty, so those of the previous call have to
    // go first.
    signature.satisfactionQuestionsList([]);
    signature.checkpointSettings = { satisfactionRating: { enabled, codes } };
    signature.checkDoSatisfaction(true);
    return signature.satisfactionQuestionsList().map(({ question }) => question);
  };
  expect(ask(['config', 'off'])).toEqual([]);
  // No consignment has codes yet, so "host" finds nothing and the questions come from the
  // settings.
  expect(ask(['host', 'config'])).toEqual(["'satisfaction.question1'"]);
  const [, second] = jobs;
  // The codes contain quotation marks on purpose. They become string literals, so their content
  // must stay text when the page evaluates the question.
  second.target.satisfactionRating = ["It's", "'+alert(1)+'"].map((code) =>
    Object.assign(new SatisfactionRating(), { code }),
  );
  expect(ask(['host']), 'what the back-end asks is no expression').toEqual([
    "'It\\'s'",
    "'\\'+alert(1)+\\''",
  ]);
  expect(signature.checkShowSignatureField()).toBe(false);

  const [first, other] = signature.satisfactionQuestionsList();
  const [rating] = first.ratings;
  // Skipping every question completes the rating too. One real answer afterwards is enough to
  // reset `satisfactionSkipped`, while the rating stays done.
  signature.skipSatisfaction({ question: first.question, value: 0, rating });
  signature.skipSatisfaction({ question: other.question, value: 0, rating });
  expect([signature.satisfactionSkipped(), signature.satisfactionRatingDone()]).toEqual([true, true]);
  signature.setSatisfaction({ question: other.question, value: 2, rating });
  expect([signature.satisfactionSkipped(), signature.satisfactionRatingDone()]).toEqual([false, true]);
  expect(signature.checkShowSignatureField()).toBe(true);

  expect(signature.saveSatisfaction()).toBe(true);
  // Emptying the list after saving shows that the consignments keep their answers independently of
  // it.
  signature.satisfactionList.removeAll();
  // With "host" as the only source, answers go only to consignments with codes, here the second
  // one.
  expect(
    jobs.map(({ currentStatus }) => currentStatus.satisfactionRating.map(({ rating }) => rating)),
  ).toEqual([[], [4, 2], []]);
});

test('an answer without its mandatory photo does not count', () => {
  const image = { acquire: 'mandatory', imageRule: 'imageCapture/rules/damage' };
  const rating = { rating: '', image, remark: { acquire: 'no', specifications: [] } };
  const answer = () => {
    signature.setSatisfaction({ question: 'Q', value: 3, rating });
    signature.getSatisfactionImages();
  };
  answer();
  expect([signature.checkSatisfactionImage(), signature.checkSatisfactionRemark()]).toEqual([true, false]);
  // The mandatory photo is missing, so the check discards the whole answer, including its value of
  // 3.
  signature.checkEditStateSatisfactionRating('image');
  expect(signature.satisfactionList()).toEqual([]);

  // The answer was discarded and has to be given again. This time a photo is saved to the current
  // rating before the check, so the value 3 remains.
  answer();
  photos.addImageToImageList(photoOf('', ''));
  photos.saveImagesToSatisfactionRating(signature.getCurrentSatisfactionRating());
  signature.checkEditStateSatisfactionRating('image');
  expect(signature.getSatisfactionByKey('code', 'Q')).toBe(3);
});
