// @vitest-environment jsdom
import { observable } from 'knockout';
import { beforeEach, expect, test, vi } from 'vitest';
import { AppStack } from '../../core/appStack';
import { Container } from '../../core/dependencyInjection';
import { MdSettings } from '../../masterData/mdSettings';
import { Processing } from '../../model/data/task/processing';
import { clearPages, openPage } from '../testing/openPage';

beforeEach(clearPages);

const params = '{"result": "setStatus", "resultAddInfo": {"status": "BEG", "by": "driver"}}';

// Knockout calls a bare `$root.step` with data and event, so the result comes from the element's
// parameters. With `step('count', 5)` the first argument is no object, and those parameters are
// ignored. In the last case the explicit result wins, and the additional information is merged:
// "END" replaces "BEG", while `by` stays.
test.each([
  ['$root.next', 'next', undefined],
  ["function () { $root.step('count', 5) }", 'count', 5],
  ['function () { $root.prev() }', 'prev', undefined],
  ['$root.step', 'setStatus', { status: 'BEG', by: 'driver' }],
  [
    "function (data, event) { $root.step(data, event, 'other', { status: 'END' }) }",
    'other',
    { status: 'END', by: 'driver' },
  ],
])('a click on %s ends the step with "%s"', async (click, result, addInfo) => {
  // `next` also merges `resultAddInfo` from the clicked element, so only the links that call
  // `step` get the attribute.
  const attribute = click.includes('step') ? `data-mox-params='${params}'` : '';
  const { click: press, end } = openPage(`<a ${attribute} data-bind="click: ${click}"></a>`);
  press('a');
  expect(await end).toEqual({ result, addInfo });
});

test('a page decides when it can be left by "next"', async () => {
  const isReady = observable(false);
  const next = '<a data-bind="click: $root.next, enable: $root.viewAllowNext($element)"></a>';
  const page = openPage(`<div data-bind="allowNext: isReady()">${next}</div>`, { members: { isReady } });
  // The page is not ready yet, so this call must not end the step.
  page.vm.next();
  expect(page.find('a').hasAttribute('disabled')).toBe(true);
  isReady(true);
  // Gives updates that are queued as microtasks the chance to run before the attribute is read
  // again.
  await Promise.resolve();
  expect(page.find('a').hasAttribute('disabled')).toBe(false);
  page.click('a');
  expect(await page.end).toEqual({ result: 'next', addInfo: undefined });
});

test('an entry of a menu opens the route that it names, with its parameters and the bound data', async () => {
  const list = '{"list": {"truck": "truck"}}';
  const menu = openPage(
    `<!-- ko with: { caption: 'Check' } -->
      <a href="check" data-mox-params='${list}' data-bind="click: $root.routeTo"></a>
    <!-- /ko -->`,
    { route: 'menu' },
  );
  // Once this module is destroyed, the item on top of the stack after the click is the one that
  // the click has opened.
  openPage('', { route: 'check' }).module.destroy();
  menu.click('a');
  const opened = Container.get(AppStack).getTopItem()!;
  // A partial match is needed, because `_open` also adds `processingRef` to the parameters.
  expect([opened.description, opened.callParams]).toMatchObject([
    'check',
    { data: { caption: 'Check' }, list: { truck: 'truck' } },
  ]);
  // `target` in the parameters takes precedence over a `href`. `routeTo` returns null at once,
  // whereas `routeToTarget` is async and resolves with it.
  expect(menu.vm.routeTo({}, undefined, { target: 'nowhere' })).toBeNull();
  expect(await menu.vm.routeToTarget('nowhere')).toBeNull();
});

test('a module belongs to the processing of the module that has opened it, by a tap or by its workflow', async () => {
  openPage('', { route: 'stop' }).module.destroy();
  const toStop = { id: 'toStop', type: 'moduleStep' as const, params: { route: () => 'stop' } };
  const flow = [{ steps: 'page', results: 'stop', followStep: 'toStop' }];
  const { vm } = openPage('', { behind: { steps: [toStop], flow } });
  // Reads the processing that the opened module got from its opener. It also destroys that module,
  // so that index 0 is the new one at the next call.
  const opened = () => {
    const { module, groupage } = vm.model.getModulesForWorkflow('stop')[0]!.viewmodel as typeof vm;
    module.destroy();
    return groupage.parentProcessingRef;
  };
  // No processing is open yet, so the opened module gets none.
  vm.routeToTarget('stop');
  expect(opened()).toBeUndefined();
  vm.groupage.processingRef = new Processing(1);
  vm.routeToTarget('stop');
  expect(opened()).toBe(vm.groupage.processingRef);
  // The flow leads from the result "stop" to the step `toStop`, which opens the module by its
  // route. This happens asynchronously, hence the wait.
  vm.step('stop');
  await vi.waitFor(() => expect(vm.model.isWorkflowActive('stop')).toBe(true));
  expect(opened()).toBe(vm.groupage.processingRef);
});

test('a page reads the settings and parameters of its step', () => {
  const footer = { caption: 'Go' };
  Container.get(MdSettings).setTemporarySettings({ check: { menus: { main: footer } } });
  const { vm, find } = openPage('<b></b>', {
    settings: 'check',
    params: {
      // The slashes become dots, which gives the path "check.menus.main" into the settings set
      // above.
      settingsName: (viewmodel) => viewmodel.getMenuSettings('check/menus/main'),
      viewParams: { allowCancel: observable(false) },
    },
  });
  expect(vm.viewGetSettings(find('b'))).toEqual(footer);
  expect(vm.viewGetSettingsPath(find('b'))).toBe('check.menus.main');
  // The observable is unwrapped, and its false counts as a given value, so the default true is not
  // used. A missing parameter takes the default, which is called if it is a function.
  expect(vm.getViewStepParam(find('b'), 'allowCancel', true)).toBe(false);
  expect(vm.getViewStepParam(find('b'), 'allowBack', () => 'default')).toBe('default');
  expect(vm.getMenuSettings('other/menu')).toBe('other.menu');
});
