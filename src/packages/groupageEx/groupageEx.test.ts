// @vitest-environment jsdom
import { computed, unwrap } from 'knockout';
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { CodeBinder } from '../../core/codeBinder';
import { moment } from '../../core/date';
import { Container } from '../../core/dependencyInjection';
import { MdSettings } from '../../masterData/mdSettings';
import { AdditionalText } from '../../model/data/additionalText';
import type { Job } from '../../model/data/task/job';
import { EditState } from '../../model/utils/appConstants';
import { defaultSettings } from '../../settings/defaultSettings';
import { startTour } from '../../viewmodel/groupage/testing/startTour';
import { openPage } from '../../viewmodel/testing/openPage';
import { type GroupageModule, groupageEx } from './groupageEx';
import type { Item } from './items';

/**
 * Replaced before each test, so changes to the view model do not reach the next one.
 */
let vm: GroupageModule;

beforeAll(() => {
  document.body.innerHTML = '<div id="zel3pagecontainer"></div>';
});
// The tour is started before the page is opened, and all four levels are loaded last. The tests
// can then read `groupage.data()` directly.
beforeEach(async () => {
  await startTour();
  const { vm: opened } = openPage('', { members: groupageEx(), settings: 'transactionSelect' });
  vm = opened as GroupageModule;
  await vm.groupage.getData('pro', [], ['pro', 'tra', 'job', 'uni']);
});

/**
 * A function, because `vm` gets its value only in `beforeEach` and the data has to be read from
 * the current one.
 */
const jobs = () => vm.groupage.data().job();
const stops = () => vm.groupage.data().tra();

/** Every text in the default settings that names one of the members. */
function findExpressions(): string[] {
  // The prefixes pick members that answer a question. Members that change something, such as
  // `toggleFlagOnCurrent`, are left out.
  const names = Object.keys(groupageEx()).filter((name) => /^(get|check|count|is|find|compare)/.test(name));
  // The parenthesis makes the pattern match whole names, so `getCheckpoint` is not found inside
  // `getCheckpointCode(`.
  const pattern = new RegExp(`\\$root\\.(${names.join('|')})\\(`);
  const found = new Set<string>();
  const walk = (node: unknown) => {
    // Arrays and objects are both searched through their values, and the set keeps an expression
    // that occurs in several places once.
    if (typeof node === 'string' && pattern.test(node)) found.add(node);
    else if (node && typeof node === 'object') Object.values(node).forEach(walk);
  };
  walk(defaultSettings);
  return [...found];
}

test('every expression of the default settings works for at least one task of a tour', () => {
  const expressions = findExpressions();
  // If the search found nothing, the list of failures would be empty and the test would pass
  // without checking anything.
  expect(expressions.length).toBeGreaterThan(10);
  const set = vm.groupage.data();
  const codeBinder = Container.get(CodeBinder);
  const failing = expressions.filter((expression) => {
    const [stop, job] = [set.tra()[0]!, set.job()[0]!];
    const entries = [set.traMatchCon()[0], stop, job, set.pro()[0], set.uni()[0], job.target];
    // An expression is written for one kind of task and may throw for the others, so one entry
    // that works is enough.
    return !entries.some((entry) => {
      const scope = {
        $root: vm,
        self: vm,
        $data: entry,
        $parent: entry,
        item: entry,
        items: [entry],
        // A function, because Knockout offers `$index` as an observable that expressions have to
        // call.
        $index: () => 0,
      };
      try {
        const value = codeBinder.createBinding(expression, entry as object, scope)();
        // Some expressions yield a handler instead of a value. It is called as well, so that an
        // error inside it counts.
        if (typeof value === 'function') value.call(vm, entry);
        return true;
      } catch {
        return false;
      }
    });
  });
  // Comparing with an empty list makes a failure show the expressions that did not work.
  expect(failing).toEqual([]);
});

test('order states show the icons of the settings, otherwise the built-in ones', () => {
  const [job] = jobs();
  job!.currentStatus.orderState = 1091;
  expect([vm.getJobOrderStateIcon(job!), vm.getJobOrderStateColor(job!)]).toEqual([
    'mox_icons_ok_negativ',
    'mox-red',
  ]);
  // The two entries mix text and number for the same state, and each leaves one value empty. The
  // icon must therefore come from the second entry and the color from the first. The inner quotes
  // are needed because the values are expressions.
  const entries = [
    { orderState: '1091', icon: '', color: "'mox-green'" },
    { orderState: 1091, icon: "'own'", color: '' },
  ];
  vm.settings({
    [job!.checkpoint]: { jobIconListOrderStates: { entries } },
    iconListOrderStatesProcess: { entries },
  });
  expect([vm.getJobOrderStateIcon(job!), vm.getJobOrderStateColor(job!)]).toEqual(['own', 'mox-green']);
  expect(vm.getProcessOrderStateColor(1091)).toBe('mox-green');
  // There is no entry for 1060, which has to give an empty icon and priority 0 instead of an
  // error.
  job!.currentStatus.orderState = 1060;
  expect([vm.getJobOrderStateIcon(job!), vm.getJobOrderStateSearchPrio(job!)]).toEqual(['', 0]);
  expect(vm.getTransactionOrderStateIcon(1100, '', true)).toBe('mox_icons_exclamationmark');
});

test('the driver has to enter missing data of a consignment, unless the settings say otherwise', () => {
  const [job] = jobs() as readonly Job[];
  const { currentStatus } = job!;
  // ACQUIRED is the strongest of these three, wherever it stands in the list.
  expect(vm.reduceEditState([EditState.NO, EditState.ACQUIRED, EditState.OPTIONAL])).toBe(EditState.ACQUIRED);
  currentStatus.editStateRemark = EditState.CALL;
  // The last argument switches off calls, so the same state CALL gives true first and false after
  // that.
  expect([vm.checkRemark(job), vm.checkRemark(job, false, false)]).toEqual([true, false]);
  expect(vm.getTodoIcons(job!)).toBe('mox_icons_missing_jobinfo mox-green');
  // Stores a condition for the checkpoint of this job, which can overrule the edit state of the
  // remark.
  const setCondition = (checkConditionCallRemark: string) =>
    Container.get(MdSettings).overrideSettings({
      jobSetStatus: { [job!.checkpoint]: { checkConditionCallRemark } },
    });
  // The job has an id, so this condition is false and the remark is no longer asked for.
  setCondition('items[0].taskRefId === ""');
  expect(vm.checkRemark(job)).toBe(false);
  // This text cannot be evaluated, so the edit state CALL decides again.
  setCondition('this is no rule');
  expect(vm.checkRemark(job)).toBe(true);

  expect(vm.checkJobsProcessedWithAllAddInfo(job)).toBe(false);
  currentStatus.orderState = 1090;
  currentStatus.editStateRemark = EditState.MANDATORY;
  expect(vm.checkJobsProcessedWithAllAddInfo(job)).toBe(false);
  // The mandatory remark blocked the line above. Here only the payment is looked at, so the remark
  // no longer matters.
  expect(vm.checkJobsProcessedWithAllAddInfo(job, false, true, ['payment'])).toBe(true);
});

test('a stop shows the notes of its consignments', () => {
  const [first, second] = stops();
  // The elements are evaluated from left to right, so the observable is read after the search for
  // the flag. The same holds for the lists below.
  expect([vm.getDangerousGoods(first!, 'job'), vm.hasNotes()]).toEqual([false, false]);
  second!.job()[0]!.target.flagList = ['DANGEROUS_GOOD', 'LIFT_REQUIRED'];
  expect([vm.getDangerousGoods(second!, 'job'), vm.hasDangerousGoods(), vm.hasImportantNotes()]).toEqual([
    true,
    true,
    true,
  ]);
  expect([vm.getLoadingAids(first!, 'job'), vm.getCash(first!, 'job')]).toEqual([true, true]);

  expect(vm.getLiftRequired(second!, 'job')).toBe(true);
  const { LIFT_REQUIRED: shown } = vm as unknown as { LIFT_REQUIRED(): boolean };
  const [job] = second!.job();
  // Starts without flags, so the first toggle adds the flag and the second removes it.
  // `LIFT_REQUIRED` has to follow both times.
  job!.currentStatus.flagList = [];
  expect([vm.toggleFlagOnCurrent(job, 'LIFT_REQUIRED'), shown()]).toEqual([true, true]);
  expect([vm.toggleFlagOnCurrent(job, 'LIFT_REQUIRED'), shown()]).toEqual([false, false]);
});

test('no text of the back-end becomes a part of an expression', () => {
  const [job] = jobs();
  // The label contains a double quote and the address a single one. These characters could end an
  // attribute or a string in a binding.
  const text = Object.assign(new AdditionalText(), {
    recType: 'DOCUMENT_LINK',
    text: '[Liefer"schein](https://fleet.example/a\'b)',
  });
  job!.target.additionalTextList = [text];
  const markup = vm.getAdditionalLink(job, 'job', false, 'DOCUMENT_LINK', false, true);
  const page = document.createElement('div');
  // The markup is parsed instead of compared as text, so the checks see the link as a browser
  // would.
  page.innerHTML = markup;
  const link = page.querySelector('a')!;
  expect([link.getAttribute('href'), link.textContent]).toEqual([
    "https://fleet.example/a'b",
    'Liefer"schein',
  ]);
  // The address may stand in `href`, but not in the binding, where it would be evaluated as code.
  expect(link.dataset.bind).not.toContain('fleet');
  expect(vm.additionalLinks()).toEqual([markup]);
});

test('a stop has the appointments and opening hours of its consignments', () => {
  const [stop] = stops();
  const [job] = stop!.job();
  const times = vm.getAppointmentObject(stop as unknown as Item, null, 'HH:mm');
  expect([times?.timeOne, times?.timeTwo, times?.recType]).toEqual(['07:00', '10:00', 'PERIOD']);
  const at = (hour: number) => moment({ hour });
  // The appointment lasts from 07:00 to 10:00, so 9 o'clock is within it and 11 o'clock is too
  // late.
  expect(
    [9, 11].map((hour) => vm.compareAppointmentWithDateTime(stop as unknown as Item, false, at(hour))),
  ).toEqual([false, true]);
  // The third stop has no appointment time, which gives an empty text rather than undefined.
  expect(vm.getLatestAppointmentTime(stops()[2] as unknown as Item).timeOne).toBe('');
  // The second pair of hours is null and must leave no trace in the text, such as a lone hyphen.
  const opened = {
    from1: moment.duration(8, 'hours'),
    to1: moment.duration('17:30'),
    from2: null,
    to2: null,
  };
  Object.assign(job!.target, { openingHoursAddressee: opened });
  expect(vm.getOpeningTimeAsText(stop as unknown as Item, true)).toBe('08:00-17:30');
  // The hours were set for the addressee only, so asking for the other ones gives an empty text.
  expect(vm.getOpeningTimeAsText(stop as unknown as Item, false)).toBe('');
});

test('ids have different numbers, and the last number is stored', async () => {
  vm.registration.branch('7');
  vm.registration.deviceId('00000042');
  // Starting at 98 makes the counter wrap within three ids: 99, then 01 and 02. The number 00 is
  // skipped.
  await vm.saveLastProcessCounter(98);
  const template = '$ORVANE_PROCESS$';
  // The three calls start without waiting for each other, so they would get equal numbers if each
  // read the stored counter before another had raised it.
  const ids = await Promise.all([1, 2, 3].map(() => vm.generateOrvaneIdFromTemplate(template)));
  expect(ids.map((id) => id.slice(-2))).toEqual(['99', '01', '02']);
  expect(ids[0]).toBe(`6007000042${moment().format('DDMMYYYY')}99`);
  // The stored number has wrapped, too: it is 2 and not 101.
  expect(await vm.loadLastProcessCounter()).toBe(2);
});

test('captions and codes depend on the checkpoint', () => {
  // The code 0 is in the list of menu titles, so no other letter is needed.
  expect(vm.getUpdateCaption('GROUPAGE_SERVICE_PICKUP')).toBe('transactionMenu.0.title');
  expect(vm.getUpdateCaption('GROUPAGE_SERVICE_HD_LOAD')).toBe('transactionMenu.B.title');
  expect(vm.getUpdateCaption('GROUPAGE_SERVICE_LOAD')).toBe('transactionMenu.F.title');
  expect(vm.getUpdateCaption('CROSS_DOCKING_HUB')).toBe('tourUpdateDataView.CROSS_DOCKING_HUB');
  expect(vm.getUpdateCaption('CROSS_DOCKING_HUB', 'MUD')).toBe(
    'tourUpdateDataView.CROSS_DOCKING_HUB.updated',
  );
  // The code of this checkpoint is 4, but the title of the list has its own ending 3.
  expect(vm.getJobEditCaption('GROUPAGE_SERVICE_DELIVERY_EMPTIES')).toBe('jobEditList.title3');
  expect(vm.getJobEditCaption('SERVICE')).toBe('jobEditList.title');
  expect(vm.getCheckpointCode(jobs()[0])).toBe('9');
});

test('texts of the back-end are found by number and kind, each once', () => {
  const [first, second] = jobs();
  const make = (no: string, text: string, alert = '') =>
    Object.assign(new AdditionalText(), { no, text, alert });
  first!.target.additionalTextList = [make('SI3', 'a'), make('N1', 'b', 'BEFORE_PROCESSING')];
  // The text "a" with the number SI3 is also in the first job, so searching both jobs must return
  // it once.
  second!.target.additionalTextList = [make('SI3', 'a'), make('SI3', 'c'), make('OTS1', 'x,y,z')];
  const textsOf = (list: readonly unknown[]) => list.map((entry) => (entry as AdditionalText).text);
  const both = [first!, second!];
  expect(textsOf(vm.getAdditionalTextInfoByNo('job', 'SI3', false, both))).toEqual(['a', 'c']);
  // Only the first comma is replaced, which is why "y,z" stays together.
  expect(textsOf(vm.getAdditionalTextInfoByNo('job', 'OTS1', false, both))).toEqual(['x - y,z']);
  // Of all these texts, "b" is the only one with an alert, and it is the only one found here.
  expect(textsOf(vm.getAdditionalTextInfoByRecType('job'))).toEqual(['b']);
  expect(vm.getAdditionalTextInfoTextArray(both)).toEqual(['b']);
  // The last argument asks for plain strings, so `textsOf` is not needed.
  expect(vm.getAdditionalTextInfoByNo('job', 'N1', true, both, true)).toEqual(['b']);
});

test('a page with the texts of the back-end is drawn once, and shows flags that are found later', async () => {
  const [job] = jobs();
  job!.target.additionalTextList = [
    Object.assign(new AdditionalText(), { no: 'N', text: 'a', recType: 'R' }),
  ];
  // Both calls fill observable arrays while the page is being drawn. If the page came to depend on
  // what it writes, it would be drawn again.
  const draw = vi.fn(() => [vm.getAllAdditionalTextInfo('job'), vm.getFilteredAdditionalTextInfo('job')]);
  const page = computed(draw).extend({ deferred: true });
  // Subscribes before the flag is found. This works only if the member is an observable from the
  // start, because a missing member could not announce a later value.
  const isFlagShown = computed(() => unwrap((vm as unknown as Record<string, unknown>).DEPOSIT_PERMISSION));
  // Knockout runs deferred updates as microtasks. A timeout comes after them, so a second drawing
  // would have happened by now and be counted.
  await new Promise((resolve) => setTimeout(resolve));
  expect(page().map(({ length }) => length)).toEqual([1, 1]);
  expect(draw).toHaveBeenCalledOnce();

  job!.target.flagList = ['DEPOSIT_PERMISSION'];
  vm.getDepositPermission(job, 'job');
  expect(isFlagShown()).toBe(true);
});

test('the history of a tour shows when the driver opened it', async () => {
  const [tour] = vm.groupage.data().pro();
  // The times differ, so the expected 1000 proves that the entry OP is used and not the first one.
  const history = [
    { value: 'NEW', date: moment(0) },
    { value: 'OP', date: moment(1000) },
  ];
  const read = vi.spyOn(vm.groupage.model, 'getCompleteStatusHistory').mockResolvedValueOnce(history);
  expect((await vm.getTourStartInfo(tour!.taskRefId))?.valueOf()).toBe(1000);
  expect(read).toHaveBeenCalledWith('pro', tour!.taskRefId);
});
