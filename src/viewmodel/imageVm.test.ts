import i18next from 'i18next';
import { expect, test, vi } from 'vitest';
import { moment } from '../core/date';
import { Container } from '../core/dependencyInjection';
import { ErrorHandler } from '../core/errorHandler';
import { Reporting } from '../device/reporting';
import { Image } from '../model/data/image';
import { VehicleCheckStatus } from '../model/data/vehicleCheckStatus';
import { photoOf, slotsOf, startCapture } from './image/testing/startCapture';

const damages = (...ids: string[]) => ids.map((id) => photoOf('DAMAGE', 'VEHICLE_DAMAGE', { id }));

function statusWith(...images: Image[]): VehicleCheckStatus {
  const status = new VehicleCheckStatus();
  status.image = images;
  return status;
}

test('a rule asks for mandatory photos, then for optional ones, and then accepts no more', () => {
  const { photos } = startCapture();
  photos.initRule('damage', 'DAMAGE');
  const count = (kind: string, selection?: string) => photos.calcImageVisible(kind, selection);
  // The entries of a row are evaluated in order, so each row shows the state just before its photo
  // is added.
  const states = [1, 2, 3, 4, 5].map(() => [
    photos.acquire(),
    photos.nextElement()?.subject,
    `${count('missingImages')} missing`,
    `${count('existingImages', 'man')}/${count('requiredImages', 'man')}`,
    `${count('existingImages', 'opt')}/${count('requiredImages', 'opt')}`,
    photos.addImageToImageList(new Image(), true),
  ]);
  // The rule wants two photos of TOTAL and one of LABEL, which makes 3 mandatory ones, plus one
  // optional DAMAGE. In the fifth round nextElement still names a slot, so acquire is what tells
  // that the capture is full.
  expect(states).toEqual([
    ['mandatory', 'TOTAL', '3 missing', '0/3', '0/1', true],
    ['mandatory', 'TOTAL', '2 missing', '1/3', '0/1', true],
    ['mandatory', 'LABEL', '1 missing', '2/3', '0/1', true],
    ['optional', 'DAMAGE', '0 missing', '3/3', '0/1', true],
    ['no', 'DAMAGE', '0 missing', '3/3', '1/1', false],
  ]);
  expect(photos.count()).toBe(4);
  expect(photos.activeImage()).toMatchObject({ subject: 'DAMAGE', contentType: 'DAMAGE', rule: 'damage' });
  // The index counts from 0 across all slots, so the fourth photo has 3.
  expect(photos.activeImage()?.meta.index()).toBe(3);
});

test('the photos of a status are saved to it again, including other types and surplus ones', () => {
  const { photos } = startCapture();
  // This photo has another type, so it gets no slot but must survive saving. Its series is taken
  // over by the photos saved next to it.
  const document = photoOf('DOCUMENTCAPTURE', 'LABEL', { id: 'doc', seriesId: 'first' });
  const status = statusWith(document, ...damages('a', 'b', 'c'));
  photos.getImagesFromVehicleCheck(status, 'DAMAGE');
  // Both regular slots have room for one photo each. The third one lands in the overflow slot,
  // whose subject is empty.
  expect(slotsOf(photos)).toBe('VEHICLE_DAMAGE: a, VEHICLE_DAMAGE: b, : c');
  expect([photos.acquire(), photos.count(), photos.nextElement()]).toEqual(['no', 3, null]);
  // This empties the optional slot, so "d" takes the place of "b". Saving follows the order of the
  // slots, which puts "d" before "c".
  photos.deleteImage(photos.data()[1].images()[0]);
  photos.addImageToImageList(photoOf('', '', { id: 'd' }));
  photos.saveImagesToVehicleCheck(status);
  expect(status.image.map(({ id, seriesId }) => `${id} ${seriesId}`)).toEqual([
    'doc first',
    'a first',
    'd first',
    'c first',
  ]);
  expect(JSON.stringify(status.image), 'display states are not stored').not.toContain('meta');

  const empty = statusWith();
  // A list of records is accepted too. This one has no photos whose series could be continued, so
  // the series of the capture applies.
  photos.saveImagesToVehicleCheck([empty]);
  expect(empty.image[0].seriesId).toBe(photos.seriesId());
});

test('an optional photo of the same subject replaces a deleted mandatory one', () => {
  const { photos } = startCapture();
  photos.initRule('simpledamage', 'DAMAGE');
  // The first slot takes "a" as the mandatory photo, and the optional slot takes "b" and "c".
  const [a, b, c] = ['a', 'b', 'c'].map((id) => photoOf('', '', { id }));
  for (const photo of [a, b, c]) photos.addImageToImageList(photo, true);
  expect(photos.deleteImage(c, true)).toBe(true);
  expect(photos.activeImage()).toBe(b);
  photos.addImageToImageList(c);
  // The mandatory slot is now empty, so the first optional photo, "b", moves up and "c" stays
  // behind. The active photo does not change, since it was "b" and not the deleted one.
  photos.deleteImage(a, true);
  expect(slotsOf(photos)).toBe('DAMAGE: b, DAMAGE: c');
  expect(photos.acquire()).toBe('optional');
  expect(photos.activeImage(), 'there is none before the first').toBe(b);
  // Without selectPrevious, deleting the active photo leaves none active.
  photos.deleteImage(b);
  expect(photos.activeImage()).toBeNull();
  expect([photos.deleteImage(b), photos.deleteImage(null)]).toEqual([false, false]);
});

test('an expression of the rule can define the mandatory photos', () => {
  const notified = vi.spyOn(Container.get(ErrorHandler), 'notifyError').mockReturnValue();
  const mandatory = [{ subject: 'TOTAL', count: 1 }];
  const optional = { subject: 'MORE', count: 1 };
  // Each rule has the same regular photos, so a result of "TOTAL 1" shows that the expression was
  // not used.
  const rule = (mandatoryOverride: string) => ({ mandatory, optional, mandatoryOverride });
  const { photos } = startCapture({
    rules: {
      list: rule('this === self && [{ subject: items[0].value, count: 2 }]'),
      gap: rule('[null, { subject: "LABEL", count: 1 }]'),
      text: rule('"LABEL"'),
      failing: rule('items.missing.member'),
    },
  });
  const status = Object.assign(statusWith(), { value: 'TYRE' });
  // In the expression, items are the records given to initRule, so items[0].value is "TYRE".
  const subjects = ['list', 'gap', 'text', 'failing'].map((name) => {
    photos.initRule(name, 'DAMAGE', [status]);
    return photos.data().map(({ subject, minCount }) => `${subject} ${minCount}`);
  });
  // A list replaces the mandatory photos, and its empty entries are dropped. A result that is no
  // list, or an expression that throws, leaves those of the rule in force. The optional photo
  // stays in each case.
  expect(subjects).toEqual([
    ['TYRE 2', 'MORE 0'],
    ['LABEL 1', 'MORE 0'],
    ['TOTAL 1', 'MORE 0'],
    ['TOTAL 1', 'MORE 0'],
  ]);
  // Only the expression that throws is reported, not the one that returns a text.
  expect(notified).toHaveBeenCalledOnce();
  expect([photos.allowAbort(), photos.allowDeleteImage(), photos.useImagePool()]).toEqual([
    false,
    false,
    false,
  ]);
});

test('with an unknown rule, no photo can be taken, and none is lost', () => {
  const report = vi.spyOn(Container.get(Reporting), 'report');
  const { photos, pair } = startCapture();
  photos.initRule('unheard');
  // Aborting is allowed here, whereas a known rule that does not mention it forbids it, as the
  // test above shows.
  expect([photos.acquire(), photos.count(), photos.allowAbort()]).toEqual(['no', 0, true]);
  expect(report.mock.lastCall?.slice(4)).toEqual(['Error: Unknown imageCapture rule', [['rule', 'unheard']]]);

  const [stored] = damages('a');
  pair([stored]);
  // The unknown rule provides no slots, so the stored photo gets the overflow slot and is still
  // there when the capture is saved.
  photos.getImagesFromKeyValuePair('target', 'key', 'DAMAGE', 'unheard');
  photos.data()[0].images()[0].content = 'turned';
  expect(stored.content, 'a pair is changed only by saving').toBe('');
  photos.saveImagesToKeyValuePair('target', 'key');
  expect(pair()?.map(({ id, content }) => [id, content])).toEqual([['a', 'turned']]);
});

test('a deleted photo from the pool is offered again, in the order of time', async () => {
  // Months count from 0 in moment, so these are the first three days of January.
  const pool = [1, 2, 3].map((day) => photoOf('', '', { id: `${day}`, datetime: moment([2024, 0, day]) }));
  const { photos } = startCapture({ pool });
  // The result is the number of photos that are new to the pool, so loading the same ones again
  // gives 0.
  expect([await photos.loadImagesFromPool(), await photos.loadImagesFromPool()]).toEqual([3, 0]);
  photos.initRule('message', 'DAMAGE');
  const chosen = photos.imagePool()[1];
  photos.addImageToImageList(chosen);
  photos.removePoolImage('2');
  expect(photos.imagePool().map(({ id }) => id)).toEqual(['1', '3']);
  photos.deleteImage(chosen);
  // The type is part of the text to show that the photo comes back without the "DAMAGE" it got
  // when it was added. It returns to its place by time, not to the end.
  expect(photos.imagePool().map(({ id, contentType }) => id + contentType)).toEqual(['1', '2', '3']);
});

test('a photo from the pool can be chosen again if the capture was cancelled, but not if a record has it', async () => {
  const { photos } = startCapture({ pool: ['1', '2'].map((id) => photoOf('', '', { id })) });
  const status = statusWith();
  // Reading the record again starts a new capture, which drops choices that were not saved.
  const open = () => {
    photos.getImagesFromVehicleCheck(status, 'DAMAGE');
    return photos.imagePool().map(({ id, contentType }) => id + contentType);
  };
  const choose = () => {
    const [chosen] = photos.imagePool();
    // Choosing a photo takes two steps: it leaves the pool and enters a slot.
    photos.removePoolImage(chosen.id);
    photos.addImageToImageList(chosen);
  };
  await photos.loadImagesFromPool();
  open();
  choose();
  expect(open()).toEqual(['1', '2']);
  choose();
  photos.saveImagesToVehicleCheck(status);
  expect(open()).toEqual(['2']);
  // The deletion offers the photo again at once, but it is not saved. Opening the record again
  // finds the photo there and withholds it from the pool.
  photos.deleteImage(photos.data()[0].images()[0]);
  expect(photos.imagePool()).toHaveLength(2);
  expect(open(), 'the record still has it').toEqual(['2']);
});

test('a subject without a translation is shown by its name', async () => {
  const texts = { imageCapture: { vehicleCheck: { subjectText: { VEHICLE_DAMAGE: 'Damage' } } } };
  // Only one subject has a text. By default i18next returns the key for a missing one, so the
  // second call below needs the plain name as a fallback.
  await i18next.init({ lng: 'en', resources: { en: { translation: texts } } });
  const { photos } = startCapture();
  expect(photos.getSubjectName('vehicleCheck', 'VEHICLE_DAMAGE')).toBe('Damage');
  expect(photos.getSubjectName('damage', 'TOTAL')).toBe('TOTAL');
});
