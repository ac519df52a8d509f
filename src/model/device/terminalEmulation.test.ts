// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import { modelWith } from '../testing/modelWith';

test('an intent without a known workflow is ignored', () => {
  const routeTo = vi.fn();
  // Any state other than 0 counts as foreground, so the intents are handled at once, without a
  // timer.
  const device = { getIntoForeground: async () => undefined, getActivityState: () => 1 };
  const model = modelWith({ device, router: { routeTo } });
  // The name toString is inherited by every object, so a plain lookup in the workflow table would
  // find it.
  for (const intent of [{ data: '{' }, { data: 'null' }, {}, { workflow: 'toString' }])
    model.terminalEmulation.onTerminalEmuIntent(intent);
  expect(routeTo).not.toHaveBeenCalled();
  model.terminalEmulation.onTerminalEmuIntent({ data: '{"workflow":"loadingAreaDoc","refNo":"7"}' });
  // The absent checkpoint is passed on as undefined, which toEqual ignores.
  expect(routeTo.mock.calls).toEqual([['loadingAreaDoc', { calledByTerminalEmu: true, refNo: '7' }]]);
});
