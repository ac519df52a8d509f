// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import type { UpdateConstraints } from '../../../platform/plugins';
import { modelWith } from '../testing/modelWith';
import { UpdateLockType } from '../tourData/updateLocks';

/** A device on tour, with a driver who is busy with something. */
function createModel(members: Parameters<typeof modelWith>[0] = {}) {
  // The mocks for the update and the heartbeat are async because the agent calls `catch` on what
  // they return.
  const setUpdateAllowed = vi.fn(async () => undefined);
  const heartbeat = vi.fn(async () => undefined);
  const routeTo = vi.fn();
  const model = modelWith({
    // With these defaults no condition for an update is met: the tour runs, a lock is active and a
    // driver is registered. `members` comes last, so a test can replace each of them.
    getTourState: () => 5,
    getActiveUpdateLock: () => UpdateLockType.Soft,
    registration: { getDriverId: () => 'D1' },
    mdm: { setUpdateAllowed },
    router: { routeTo },
    heartbeat,
    ...members,
  });
  return { model, setUpdateAllowed, heartbeat, routeTo };
}

const ended = { getTourState: () => 0 };

// A condition with the value false counts as not given. One met condition is enough, as in the
// sixth row. In the last row the tour has ended, but the request does not name that condition, so
// it does not help.
test.each<[UpdateConstraints | undefined, object, boolean]>([
  [undefined, {}, true],
  [{}, {}, true],
  [{ WhenTourEnded: false }, {}, true],
  [{ WhenTourEnded: true }, {}, false],
  [{ WhenTourEnded: true }, ended, true],
  [{ WhenTourEnded: true, WhenEmployeeUnregistered: true }, ended, true],
  [{ WhenCurrentProcessingFinished: true, WhenEmployeeUnregistered: true }, ended, false],
])('an update of the app waits for one of its conditions: %j %j', (constraints, members, isAllowed) => {
  const { model, setUpdateAllowed } = createModel(members);
  model.agent.onApplicationUpdateRequest({ pendingState: 2, constraints: constraints! });
  // A request in another state gets no answer at all, not even a refusal.
  expect(setUpdateAllowed).not.toHaveBeenCalled();
  model.agent.onApplicationUpdateRequest({ pendingState: 1, constraints: constraints! });
  expect(setUpdateAllowed.mock.calls).toEqual([[isAllowed]]);
});

test('the device authenticates once after the back-end has accepted its agent', () => {
  const { model, heartbeat, routeTo } = createModel();
  const change = (versionName: string, webServicesAuthState: number) =>
    model.agent.onMobileAgentStatusChanged({ versionName, webServicesAuthState } as never);
  // An event without a version name is dropped as a whole. Its state 1 is not remembered, so the
  // later change from 0 to 1 still counts.
  change('', 1);
  change('1.0', 0);
  expect(heartbeat).not.toHaveBeenCalled();
  change('1.0', 1);
  change('1.0', 1);
  expect(heartbeat).toHaveBeenCalledTimes(1);
  // The version '1.0' came three times but was new only once.
  expect(routeTo.mock.calls).toEqual([['lockedVersions']]);
});
