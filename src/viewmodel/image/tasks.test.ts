/*
 * Checks how captured photos are shared among several consignments, and which texts the stamp
 * takes from each level of a tour. Both tests start from the same small set of linked tasks, whose
 * labels, codes and infos contain the task id, so an expected value shows which task it came from.
 */
import { expect, test } from 'vitest';
import { moment } from '../../core/date';
import { AdditionalText } from '../../model/data/additionalText';
import type { Task } from '../../model/data/groupage/taskTypes';
import { makeSet } from '../../model/data/groupage/testing/makeSet';
import { describeTask } from './taskStamp';
import { photoOf, startCapture } from './testing/startCapture';

/** Creates a tour with one stop and two consignments, of which the first has a package. */
function makeTour() {
  // Each entry links a parent to a child. J2 stays without a package, which covers the empty
  // values of the stamp.
  const set = makeSet(['T1-S1', 'S1-J1', 'S1-J2', 'J1-U1']);
  const [tour] = set.pro();
  const [stop] = set.tra();
  const jobs = set.job();
  const [unit] = set.uni();
  for (const task of [tour, stop, ...jobs, unit] as Task[]) {
    const status = task.createStatus(moment.utc('2024-05-17T23:30:05Z'), `is ${task._id}`, 0);
    status.additionalTextList = [Object.assign(new AdditionalText(), { text: `info ${task._id}` })];
    task.currentStatus = status;
    task.target.refIdLabel = `label ${task._id}`;
    task.orderCode = `code ${task._id}`;
    // Reset last, so that a flag found set later comes from the calls under test and not from this
    // preparation.
    task.changed = false;
  }
  return { tour, stop, jobs, unit } as Record<'tour' | 'stop' | 'unit', Task> & { jobs: Task[] };
}

test('consignments get the photos of the first one and keep their own; photos of one type can be deleted', () => {
  const { photos } = startCapture();
  const { jobs } = makeTour();
  const [first, second] = jobs as [Task, Task];
  // Only the first consignment names a rule, and it does so by its path in the master data.
  first.currentStatus.master = { flags: { goodsImage: { rule: 'imageCapture/rules/damage' } } };
  const kept = photoOf('DAMAGE', 'TOTAL', { id: 'kept' });
  // One photo has another type and one has the type of the capture, so saving must not simply
  // replace all photos of that type.
  second.currentStatus.image = [kept, photoOf('GOODS', 'TOTAL', { id: 'own' })];

  photos.getImagesFromItem(jobs, 'GOODS');
  expect(photos.data().map(({ subject }) => subject)).toEqual(['TOTAL', 'LABEL', 'DAMAGE']);
  // Type and subject can stay blank, because adding overwrites them with those of the capture and
  // the slot.
  photos.addImageToImageList(photoOf('', '', { id: 'goods' }));
  photos.saveImagesToItem(jobs);
  const shown = () =>
    jobs.map(({ currentStatus, changed }) => [changed, ...currentStatus.image.map(({ id }) => id)]);
  expect(shown()).toEqual([
    [true, 'goods'],
    [true, 'kept', 'own', 'goods'],
  ]);
  expect(photos.existsImageTypeForItem(jobs, 'GOODS')).toBe(true);
  // The photo went into the first slot, because that one still lacked a mandatory photo.
  photos.deleteImage(photos.data()[0]!.images()[0]!);
  photos.saveImagesToItem(jobs);
  expect(shown(), 'a deleted photo is removed from both consignments').toEqual([
    [true],
    [true, 'kept', 'own'],
  ]);

  // The copy is made before the deletion. Its two photos must survive, so the deletion must not
  // shorten a list that the copy might share.
  const earlier = second.currentStatus.clone();
  photos.deleteImageByContentType(jobs, 'GOODS');
  expect(shown()).toEqual([[true], [true, 'kept']]);
  expect(earlier.image, 'a copy of the status keeps its photos').toHaveLength(2);
  expect(photos.existsImageTypeForItem(jobs, 'GOODS')).toBe(false);
});

test('the stamp of a photo names its consignment and its package', () => {
  const { tour, stop, jobs, unit } = makeTour();
  const summarise = (task: Task) => {
    const { PAR_TYPE, STATUS_DATETIME_UTC, ...rest } = describeTask(task, 'HH:mm');
    expect(STATUS_DATETIME_UTC).toBe('23:30');
    const names = ['STATUS_SHORT', 'JOB_ID', 'UNIT_ID', 'PARENT_ID', 'ORDER_CODE', 'ADD_INFO'];
    return [PAR_TYPE, ...names.map((name) => rest[name])].join(', ');
  };
  // The tour reaches J1 and U1 through its first stop. It has no parent, and its info comes from
  // the consignment, whereas the other levels take theirs from the package. J2 has no package, so
  // its package label, code and info are empty.
  expect([tour, stop, ...jobs, unit].map(summarise)).toEqual([
    'process, is T1, label J1, label U1, , code U1, info J1',
    'transaction, is S1, label J1, label U1, label T1, code U1, info U1',
    'job, is J1, label J1, label U1, label S1, code U1, info U1',
    'job, is J2, label J2, , label S1, , ',
    'unit, is U1, label J1, label U1, label J1, code U1, info U1',
  ]);
});
