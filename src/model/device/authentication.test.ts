// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import { PlatformError } from '../../core/errors';
import { modelWith } from '../testing/modelWith';

/**
 * `webService` replaces single calls of the fake back-end, whose login and logout succeed by
 * default.
 */
function createModel(webService: object = {}) {
  const stored: Record<string, string> = {};
  const logins: unknown[][] = [];
  const triggerTransmission = vi.fn(async () => undefined);
  const model = modelWith({
    webService: { userLogin: async () => undefined, logout: async () => undefined, ...webService },
    triggerTransmission,
    // Records the text without waiting, so a test can read `stored` right after the event.
    savePersistantData: async (name: string, text: string) => {
      stored[name] = text;
    },
  });
  // Collects the arguments as they come, so a logout appears as [false], without a second element.
  model.userLoginChangedEvent.add((...login) => logins.push(login));
  return { model, stored, logins, triggerTransmission };
}

test('the last answer of the back-end is stored, and waiting requests are sent once it accepts the device', () => {
  const { model, stored, triggerTransmission } = createModel();
  model.authentication.onAuthenticationStateChanged('blocked');
  model.authentication.onAuthenticationStateChanged('unauthenticated');
  // 'unauthenticated' becomes the current state but leaves the last known one at 'blocked'. For
  // the same reason it is not stored.
  expect([model.getAuthenticationState(), model.getLastKnownAuthenticationState()]).toEqual([
    'unauthenticated',
    'blocked',
  ]);
  expect(stored).toEqual({ authenticationState: 'blocked' });
  expect(triggerTransmission).not.toHaveBeenCalled();
  model.authentication.onAuthenticationStateChanged('authenticated');
  expect(stored).toEqual({ authenticationState: 'authenticated' });
  expect(triggerTransmission).toHaveBeenCalledTimes(1);
});

test('a user whose login has become invalid is logged out, even if the back-end cannot be reached', async () => {
  // The failing call shows that the local logout does not depend on the answer of the back-end.
  const logout = vi.fn(async () => {
    throw new PlatformError('offline');
  });
  const { model, logins } = createModel({ logout });
  model.authentication.onAuthenticationStateChanged('invalid');
  expect(logout, 'nobody is logged in').not.toHaveBeenCalled();
  await model.userLogin(false, 'erika', 'secret');
  expect(model.getLoggedInUser()).toBe('erika');
  model.authentication.onAuthenticationStateChanged('invalid');
  // The handler starts the logout without returning its promise, so the test has to poll for the
  // result.
  await expect.poll(() => !model.isUserLoggedIn()).toBe(true);
  expect(model.getLoggedInUser()).toBe('');
  // One login and one logout: the first 'invalid', with nobody logged in, has dispatched nothing.
  expect(logins).toEqual([[true, { user: 'erika', password: 'secret' }], [false]]);
});
