// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest';
import { AppStack } from '../core/appStack';
import { Container } from '../core/dependencyInjection';
import { TypedEventEmitter } from '../core/events';
import type { Module } from '../core/module';
import { Router } from '../core/router';
import { Signal } from '../core/signal';
import { MdSettings } from '../masterData/mdSettings';
import { StepTimeouts } from './stepTimeouts';

const mdSettings = Container.get(MdSettings);
const routeTo = vi.spyOn(Container.get(Router), 'routeTo').mockReturnValue(null);

beforeEach(() => {
  vi.useFakeTimers();
  routeTo.mockClear();
  return () => {
    vi.useRealTimers();
    mdSettings.revertTemporarySettings();
  };
});

/** Opens a module of the workflow "check". `goTo` switches it to another step. */
function openModule(timeout: { timeout: string; resultRoute?: string; resultCallParams?: string }) {
  const entry = { workflow: 'check', step: 'sign', resultRoute: `'menu'`, resultCallParams: '', ...timeout };
  mdSettings.setTemporarySettings({ core: { workflowStepTimeouts: [entry] } });
  const activeModule = new TypedEventEmitter<Module | undefined>();
  Object.assign(Container.get(AppStack), { onActiveModuleChanged: activeModule.event });
  new StepTimeouts();
  const steps = new Signal<[string, number, string, string]>();
  const workflow = {
    name: 'check',
    addListener: steps.add,
    removeListener: steps.remove,
    getRecursiveWorkflow: () => workflow,
    getCurrentStepId: () => 'start',
  };
  const module = { workflow, viewmodel: { driver: 'Erika' } } as unknown as Module;
  activeModule.emit(module);
  return {
    activeModule,
    module,
    goTo: (step: string, state = 'executing') => steps.dispatch(step, 1, step, state),
  };
}

test('a step that takes too long opens a route, unless another step comes before that', () => {
  const { module, goTo } = openModule({ timeout: '5 / 2', resultCallParams: '{ name: self.driver }' });
  goTo('sign', 'preparing');
  goTo('sign');
  vi.advanceTimersByTime(2499);
  goTo('view');
  vi.advanceTimersByTime(10_000);
  expect(routeTo).not.toHaveBeenCalled();

  goTo('sign');
  vi.advanceTimersByTime(2499);
  goTo('sign');
  vi.advanceTimersByTime(1);
  expect(routeTo.mock.calls).toEqual([['menu', { name: 'Erika' }, module]]);
});

test('a route that is already open is not bound to the module whose step took too long', () => {
  const router = Container.get(Router);
  router.addRoute('menu', '', { workflow: '', settings: '', callParams: {}, moduleParams: {} });
  router.findRoute('menu')!.registerInstance({} as Module);
  openModule({ timeout: '1' }).goTo('sign');
  vi.advanceTimersByTime(1000);
  router.removeRoute('menu');
  expect(routeTo.mock.calls).toEqual([['menu', {}, undefined]]);
});

test.each([
  ['no time', { timeout: '0' }],
  ['a time that is no number', { timeout: `'soon'` }],
  ['a time that cannot be read', { timeout: '(' }],
  ['no route', { timeout: '1', resultRoute: '' }],
  ['parameters that cannot be read', { timeout: '1', resultCallParams: 'self.vehicle.no' }],
])('a step never times out if the setting has %s', (_, timeout) => {
  openModule(timeout).goTo('sign');
  vi.advanceTimersByTime(10_000);
  expect(routeTo).not.toHaveBeenCalled();
});

test.each([[{ one: { workflow: 'check' } }], [[null]], ['no list']])(
  'modules open even if the setting is no list of times: %j',
  (workflowStepTimeouts) => {
    const { activeModule, module } = openModule({ timeout: '1' });
    mdSettings.setTemporarySettings({ core: { workflowStepTimeouts } });
    activeModule.emit(undefined);
    expect(() => activeModule.emit(module)).not.toThrow();
  },
);
