import { beforeEach, expect, test, vi } from 'vitest';
import { Container } from '../core/dependencyInjection';
import { Reporting } from '../device/reporting';
import { OpenCheck } from '../model/openCheck';
import { enableAutomaticUpdates } from './updateWorker';

const reload = vi.fn();
const update = vi.fn();

beforeEach(() => {
  vi.clearAllMocks();
  vi.stubGlobal('window', Object.assign(new EventTarget(), { location: { reload } }));
  vi.stubGlobal('navigator', {});
  return () => vi.unstubAllGlobals();
});

function useWorkers(register: () => Promise<object>): EventTarget {
  const serviceWorker = Object.assign(new EventTarget(), { register });
  vi.stubGlobal('navigator', { serviceWorker });
  return serviceWorker;
}

test('the page is reloaded after its service worker has fetched a new version, but not during a check', async () => {
  const register = vi.fn(async () => ({ update }));
  const workers = useWorkers(register);
  enableAutomaticUpdates();
  await expect.poll(() => update.mock.calls.length).toBe(1);
  expect(register).toHaveBeenCalledWith('serviceWorker.js');
  let leave = () => {};
  const check = new Promise<void>((resolve) => {
    leave = resolve;
  });
  const waitUntilLeft = vi.spyOn(Container.get(OpenCheck), 'waitUntilLeft').mockReturnValue(check);
  const notify = (type: string) => workers.dispatchEvent(new MessageEvent('message', { data: { type } }));
  notify('other');
  expect(waitUntilLeft).not.toHaveBeenCalled();
  notify('updateready');
  await Promise.resolve();
  expect(reload, 'during a check').not.toHaveBeenCalled();
  leave();
  await expect.poll(() => reload.mock.calls.length).toBe(1);
});

test.each([
  ['is missing', () => useWorkers(() => Promise.reject(new TypeError('404')))],
  ['is not supported', () => undefined],
])('a service worker that %s only causes a log record', async (_, prepare) => {
  const report = vi.spyOn(Container.get(Reporting), 'report');
  prepare();
  enableAutomaticUpdates();
  await expect.poll(() => report.mock.calls.length).toBe(1);
});

test('the user is asked before they leave the page, but not if the app itself leaves it', () => {
  const leave = () => {
    const event = Object.defineProperty(new Event('beforeunload'), 'returnValue', {
      value: '',
      writable: true,
    });
    window.dispatchEvent(event);
    return event.returnValue;
  };
  enableAutomaticUpdates();
  expect(leave()).toBe('');
  enableAutomaticUpdates(true);
  expect(leave()).toBe('Are you sure that you want to leave the website?');
  window.leaveWebsite = true;
  expect(leave()).toBe('');
});
