// @vitest-environment jsdom
import { expect, onTestFinished, test, vi } from 'vitest';
import { Container } from '../../core/dependencyInjection';
import { MdSettings } from '../../masterData/mdSettings';
import { modelWith } from '../testing/modelWith';

/**
 * The user is kept in a shared state object, so a test can read or replace it while the model
 * runs. The driver counts as being in a check until leave() is called.
 */
function startCheck() {
  const state = { user: 'eva' };
  // There is no await in the body, so the user is gone as soon as the call returns.
  const unregisterUser = async () => {
    state.user = '';
  };
  const { inactivity, openCheck } = modelWith({
    registration: { getUserName: () => state.user, unregisterUser },
  });
  const isAtWork = vi.spyOn(openCheck, 'isDriverAtWork').mockReturnValue(true);
  return { state, inactivity, openCheck, leave: () => isAtWork.mockReturnValue(false) };
}

test.each([
  ['its user is logged off after it', 'eva', ''],
  ['a later user is not logged off', 'max', 'max'],
])('if the screen goes off during a check, %s', async (_, next, last) => {
  const { state, inactivity, openCheck, leave } = startCheck();
  // Leaving happens in a microtask, so onUserPresentChanged still finds the driver at work and
  // notes 'eva'.
  const left = Promise.resolve().then(leave);
  vi.spyOn(openCheck, 'waitUntilLeft').mockReturnValue(left.then(() => undefined));
  inactivity.onUserPresentChanged(false);
  expect(state.user).toBe('eva');
  // This runs before any microtask. With 'max', the registered user then differs from the noted
  // 'eva' and is kept.
  state.user = next;
  await new Promise((resolve) => setTimeout(resolve));
  expect(state.user).toBe(last);
});

test('a user who is inactive during a check is logged off after it', () => {
  vi.useFakeTimers();
  const mdSettings = Container.get(MdSettings);
  mdSettings.setTemporarySettings({ registerUser: { inactivityLogOffTimeout: 5 } });
  onTestFinished(() => {
    vi.useRealTimers();
    mdSettings.revertTemporarySettings();
  });
  const { state, inactivity, openCheck, leave } = startCheck();
  const notePresence = vi.spyOn(openCheck, 'notePresence');
  inactivity.configureUserInactivityTimeout();
  // Exactly 5 minutes are enough, because the limit is compared with >=.
  vi.advanceTimersByTime(5 * 60_000);
  inactivity.logOffInactiveUser();
  expect(state.user).toBe('eva');
  leave();
  // No further time has to pass, since the call during the check did not restart the count.
  inactivity.logOffInactiveUser();
  expect(state.user).toBe('');
  expect(notePresence, 'the device counts as put away').toHaveBeenCalledWith(false);
});
