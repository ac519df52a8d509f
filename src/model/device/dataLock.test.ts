// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { Signal } from '../../core/signal';
import { modelWith } from '../testing/modelWith';

/**
 * Builds a model whose parts note what they do in one common list, so that the tests can check the
 * order of steps across services.
 */
function createModel() {
  const done: unknown[] = [];
  let isLocked = false;
  const dataLockEvent = new Signal<[boolean]>();
  dataLockEvent.add((locked) => done.push(['signal', locked]));
  const model = modelWith({
    dataLockEvent,
    webService: {
      getDataLock: () => isLocked,
      setDataLock: (locked: boolean) => {
        isLocked = locked;
      },
    },
    savePersistantData: async (name: string, text: string) => done.push([name, text]),
    triggerTransmission: async () => done.push('send'),
    sendDataLock: async (locked: boolean) => done.push(['report', locked]),
  });
  // takeDone empties the list while returning it, so each check sees only the steps since the one
  // before. lock changes the state directly in the web service, without storing or reporting it.
  return { model, takeDone: () => done.splice(0), lock: () => model.webService.setDataLock(true) };
}

test('a lock by the back-end stays until it is lifted, and waiting requests are sent then', () => {
  const { model, takeDone } = createModel();
  // The device is not locked yet, so lifting the lock is no change and must have no effect.
  model.invokeDataLock(false);
  expect(takeDone()).toEqual([]);
  model.invokeDataLock(true);
  expect(takeDone()).toEqual([
    ['lockWebrequests', 'true'],
    ['signal', true],
  ]);
  model.invokeDataLock(true);
  expect(takeDone()).toEqual([]);
  model.invokeDataLock(false);
  expect(takeDone()).toEqual([['lockWebrequests', 'false'], ['signal', false], 'send']);
});

test('a device that has locked itself reports it to the back-end', () => {
  const { model, takeDone, lock } = createModel();
  // The web service has to be locked first, because the signal carries the state read from
  // getDataLock and not the argument of onLockedChanged.
  lock();
  model.dataLock.onLockedChanged(true);
  expect(takeDone()).toEqual([
    ['report', true],
    ['lockWebrequests', 'true'],
    ['signal', true],
  ]);
  model.dataLock.onLockedChanged(false);
  expect(takeDone()).toEqual([]);
});
