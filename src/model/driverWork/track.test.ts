/*
 * Runs transmitGeoTrack three times against a real repository holding two tracks, with the web
 * service and the failure store replaced by stubs. The refused track is first kept, then survives
 * a connection failure, and is finally given up.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { WebServiceError } from '../../core/errors';
import { GeoPosition } from '../data/geoPosition';
import { Registration } from '../data/registrationRecord';
import { startRepository } from '../repository/testing/startRepository';
import { modelWith } from '../testing/modelWith';
import { api } from '../webservice/api';

test('a track that is refused, as after a mistyped vehicle number, does not block others', async () => {
  // Only the clocks are faked, so asynchronous work that needs real timers still proceeds.
  vi.useFakeTimers({ toFake: ['Date', 'performance'] });
  onTestFinished(() => void vi.useRealTimers());
  const repository = await startRepository();
  for (const tourNo of ['wrong', 'right']) {
    const registration = Object.assign(new Registration(), { tourNo });
    await repository.saveRegistration(registration);
    await repository.saveGeoTrackPosition(registration.dbId, new GeoPosition());
  }
  const sent: string[] = [];
  const failed: unknown[] = [];
  let isOnline = true;
  const model = modelWith({
    repository,
    onlineTasks: {
      // Runs the attempt once without repeating it, so its error reaches the caller.
      tryUntilDone: (_category: unknown, _request: unknown, attempt: () => unknown) => attempt(),
    },
    webService: {
      async setGeoTrack(_track: unknown, { tourNo }: Registration) {
        const request = api.GeoData.SetGeoPosition;
        if (!isOnline) throw WebServiceError.createAjaxError(request, {}, { type: 'timeout' });
        if (tourNo === 'wrong') throw WebServiceError.createServiceError(request, { tourNo }, {});
        sent.push(tourNo);
      },
    },
    async saveFailedWebserviceCall(
      ...[, , params, statements]: Parameters<typeof model.saveFailedWebserviceCall>
    ) {
      // The statements delete the given-up track, so they must run for the last expectation to
      // hold.
      failed.push(params);
      await repository.write(...(statements ?? []));
    },
  });
  const transmit = () =>
    model.transmitGeoTrack().then(
      () => 'done',
      (error: Error) => error.message,
    );
  expect([await transmit(), sent]).toEqual(['SetGeoPosition: SERVICE_ERROR', ['right']]);
  // Two hours exceed the one-hour REFUSAL_TIMEOUT, counted from the first refusal.
  vi.advanceTimersByTime(2 * 60 * 60_000);
  isOnline = false;
  // A timeout concerns all tracks, so it ends the attempt before the overdue track can be given
  // up.
  expect([await transmit(), failed]).toEqual(['SetGeoPosition: AJAX_ERROR', []]);
  isOnline = true;
  expect([await transmit(), failed]).toEqual(['done', [{ tourNo: 'wrong' }]]);
  expect(await repository.loadGeoTrackByRegistration()).toEqual([]);
});
