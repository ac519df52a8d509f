/*
 * Opens modules through the router and checks their order on the app stack, the markers on the
 * busy stack and the results of their workflows. Router and stacks come from the container and are
 * shared by the tests, so the stack is emptied before each one. A test registers its routes, opens
 * them by name, and often keeps a module open with a workflow that ends when the test calls
 * `leave`.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { AppStack } from './appStack';
import { BusyItemType } from './busyItem';
import { BusyStack } from './busyStack';
import { Container } from './dependencyInjection';
import { ErrorHandler } from './errorHandler';
import { Mediator } from './mediator';
import type { Module } from './module';
import { Router } from './router';
import { StepResult } from './stepResult';
import { addTestRoute, vmOf } from './testing/testVm';
import type { StepDeclaration, StepKind, StepParams, WorkflowDefinition } from './workflowDefinition';

const router = Container.get(Router);
const stack = Container.get(AppStack);
const busyStack = Container.get(BusyStack);
const notifyError = vi.spyOn(Container.get(ErrorHandler), 'notifyError');
vi.spyOn(console, 'error').mockImplementation(() => undefined);
const warn = vi.spyOn(console, 'warn').mockImplementation(() => undefined);
/**
 * Resolves in a later task, after the promise callbacks that are already waiting.
 */
const settle = () => new Promise((resolve) => setTimeout(resolve));

/**
 * The routes in the order in which their modules became active. The listener is added once and
 * stays for all tests.
 */
const activeModules: string[] = [];
stack.onActiveModuleChanged(({ route }) => activeModules.push(route.route));

beforeEach(() => {
  // Destroying the top module can make the one below active, so the log is cleared after this loop
  // and not before.
  for (let top = stack.getTopItem(); top; top = stack.getTopItem()) top.destroy();
  activeModules.length = 0;
  vi.clearAllMocks();
});

/** A workflow whose steps follow one another, whatever their results are. The last one ends it. */
function sequence(...steps: [kind: StepKind, params?: StepParams][]): WorkflowDefinition {
  // Two steps get the ids "0" and "1". The flow then leads from 'start' to "0" and from "0" to
  // "1", which is final.
  const ids = steps.map((_, index) => `${index}`);
  return {
    steps: steps.map(
      ([type, params = {}], index): StepDeclaration => ({
        id: ids[index],
        type,
        params,
        final: index === steps.length - 1,
      }),
    ),
    flow: ids.map((followStep, index) => ({
      steps: index ? ids[index - 1] : 'start',
      results: 'every',
      followStep,
    })),
  };
}

/** A workflow that waits until `leave` of its view model is called. */
const waiting = (): WorkflowDefinition => ({
  extendViewmodel: (viewmodel) => ({
    left: new Promise((resolve) => {
      // The function step returns this promise, so the workflow stands still until `leave`
      // resolves it. The value given to `leave` becomes the result of the step, and the empty last
      // step passes it on.
      viewmodel.leave = resolve;
    }),
  }),
  ...sequence(['functionStep', { func: ({ left }) => left }], ['functionStep']),
});

/**
 * The assertion holds only for registered names, because `routeTo` returns null for others.
 */
const open = (name: string, callingModule?: Module) => router.routeTo(name, {}, callingModule)!;
/**
 * The names from the bottom of the stack to its top.
 */
const stacked = () => stack.getActiveWorkflowList().map((name) => name.replace(' workflow', ''));

test('a route opens a module, which gets further calls and is removed when its workflow ends', async () => {
  addTestRoute('a', waiting(), {}, { x: 1, y: 1 });
  const module = router.routeTo('a', { y: 2 })!;
  // The parameters of the call win over those of the route: y is 2 instead of 1, and x stays 1.
  expect(vmOf(module).callParams).toEqual({ x: 1, y: 2 });
  const onRouteTo = vi.fn();
  vmOf(module).extend({ onRouteTo });
  expect(router.routeTo('a', { z: 3 })).toBe(module);
  // A further call passes on just its own parameters, without the x and y of the route.
  expect(onRouteTo.mock.calls).toEqual([[{ z: 3 }]]);

  vmOf(module).leave('done');
  expect(await module.getPromise()).toEqual(new StepResult('done'));
  expect(vmOf(module).events).toEqual(['top', 'destroyed']);
  expect([stacked(), busyStack.items]).toEqual([[], []]);
  // The ended module no longer belongs to the route, so the same name gives a new one.
  expect(open('a')).not.toBe(module);
});

test('a name without a route opens nothing and does not block input', () => {
  const changes = vi.fn();
  busyStack.addListener(changes);
  expect(router.routeTo('nowhere')).toBeNull();
  busyStack.removeListener(changes);
  expect(changes).not.toHaveBeenCalled();
});

test('input is blocked while the router opens a module, and while the active module has no page', () => {
  const mediator = Container.get(Mediator);
  mediator.initialize();
  const markers: unknown[] = [];
  const listener = (busy: boolean) => markers.push([busy, busyStack.items.length]);
  busyStack.addListener(listener);
  addTestRoute('a', waiting());
  const module = open('a');
  busyStack.removeListener(listener);
  mediator.destroy();
  // Two markers exist while the module is being opened, that of the router and that of the module.
  // The end of the loading removes the first. The other stays, because this module shows no page.
  expect(markers).toEqual([
    [true, 1],
    [true, 2],
    [false, 1],
  ]);
  expect(busyStack.getTop(BusyItemType.SYNC)).toBe(module.busy);
});

// The columns are the parameters of "a", the order after opening "a" and "b", and the order after
// calling "a" again. A background module is missing from the list until that second call.
test.each([
  [{}, 'a b', 'b a'],
  [{ omitPushOnRestart: true }, 'a b', 'a b'],
  [{ background: true }, 'b', 'b a'],
])(
  'modules with the parameters %j are in the order %j, and %j after a further call',
  (moduleParams, ...expected) => {
    addTestRoute('a', waiting(), moduleParams);
    addTestRoute('b', waiting());
    // Both rounds work on the same stack, so the second order builds on the first.
    const order = [['a', 'b'], ['a']].map((calls) => {
      calls.forEach((name) => void open(name));
      return stacked().join(' ');
    });
    expect(order).toEqual(expected);
  },
);

test('a route for several instances opens a new module each time', () => {
  addTestRoute('a', waiting(), { multipleInstance: true });
  expect(open('a')).not.toBe(open('a'));
  expect(stacked()).toEqual(['a', 'a']);
});

test('a module that stays on top covers those that open later', () => {
  addTestRoute('a', waiting());
  addTestRoute('b', waiting());
  addTestRoute('lock', waiting(), { forceTopMost: true });
  const [a, lock, b] = [open('a'), open('lock'), open('b')];
  expect(stacked()).toEqual(['a', 'b', 'lock']);
  // It was placed below the lock from the beginning, so it never heard that it was on top.
  expect(vmOf(b).events).toEqual([]);
  // Moves "a" above "b" but not above the lock. The active module stays the same, and nothing is
  // added to the log.
  a.pushToTop();
  expect(stacked()).toEqual(['b', 'a', 'lock']);
  expect(activeModules).toEqual(['a', 'lock']);
  lock.destroy();
  expect(activeModules).toEqual(['a', 'lock', 'a']);
  // This module lies below the active one, so its end changes nothing there.
  b.destroy();
  expect(activeModules).toEqual(['a', 'lock', 'a']);
});

test('a module comes to the top with those that it opened, even if they opened each other', () => {
  for (const name of ['a', 'b', 'c', 'd']) addTestRoute(name, waiting());
  const a = open('a');
  const b = open('b', a);
  open('c', b);
  open('d');
  // Takes along "b", which "a" opened, and "c", which "b" opened. Only "d" stays behind, at the
  // bottom.
  open('a');
  expect(stacked()).toEqual(['d', 'a', 'b', 'c']);

  a.pull();
  expect(stacked()).toEqual(['d', 'b', 'c']);
  // "a" had opened "b", and now "b" counts as the opener of "a". Calling "b" below must bring both
  // to the top without following this circle for ever.
  a.pushOnAppStackTop(b);
  open('c').destroy();
  open('d');
  open('b');
  expect(stacked()).toEqual(['d', 'b', 'a']);
});

test('a module comes to the top with those that it waits for, even if another one opened them first', () => {
  for (const name of ['a', 'b', 'shared']) addTestRoute(name, waiting());
  open('shared');
  const [a, b] = [open('a'), open('b')];
  // The shared module is open already. These calls only note that "a" and "b" use it too, so it
  // has to stay above whichever of them is called.
  open('shared', a);
  open('shared', b);
  open('a');
  expect(stacked()).toEqual(['b', 'a', 'shared']);
  open('b');
  expect(stacked()).toEqual(['a', 'b', 'shared']);
});

test('calls of the own route during the first steps wait until these are done', () => {
  const calls: unknown[] = [];
  const { extendViewmodel, ...rest } = waiting();
  addTestRoute('a', {
    ...rest,
    extendViewmodel: (viewmodel, callParams) => {
      // At this moment the view model has no `onRouteTo` yet. The call has to be kept until the
      // extension is done, or its parameters would be lost.
      router.routeTo('a', { n: 2 });
      calls.push('extended');
      return {
        ...extendViewmodel!(viewmodel, callParams),
        onRouteTo: (params: unknown) => calls.push(params),
      };
    },
  });
  open('a');
  expect(calls).toEqual(['extended', { n: 2 }]);
});

test('a module starts when its data have been loaded, unless it has ended by then', async () => {
  let bring!: () => void;
  // Stands for data that are still being loaded. Both modules wait until `bring` is called.
  const missing = new Promise<void>((resolve) => {
    bring = resolve;
  });
  const heard: unknown[] = [];
  for (const name of ['a', 'b'])
    addTestRoute(
      name,
      {
        ...sequence(['functionStep', { func: () => heard.push(name) }], ['functionStep']),
        extendViewmodel: () => ({ onRouteTo: (params: unknown) => heard.push(params) }),
      },
      {},
      { missing },
    );
  const ended = open('a');
  const module = open('b');
  router.routeTo('b', { n: 2 });
  expect([heard, busyStack.getTop(BusyItemType.SYNC)]).toEqual([[], module.busy]);
  ended.exit();
  bring();
  await module.promise;
  // "a" ended before its data came, so its step never ran. In "b" the first step comes before the
  // call that was waiting.
  expect(heard).toEqual(['b', { n: 2 }]);
});

test('a module that has ended does not come back to the screen', () => {
  addTestRoute('a', waiting());
  const module = open('a');
  module.destroy();
  // The reference outlives the module, and a late call like this one must put neither a page nor a
  // marker back.
  module.pushToTop();
  expect([stacked(), busyStack.items]).toEqual([[], []]);
});

test('a module that cannot start is removed, and its caller gets the error', async () => {
  addTestRoute('odd', sequence(['oddStep' as StepKind]));
  const loading: unknown[] = [];
  const listener = (isLoading: boolean) => loading.push(isLoading);
  router.addLoadingListener(listener);
  expect(() => open('odd')).toThrow(new EvalError('odd workflow: Unknown step type "oddStep" for step "0".'));
  router.removeLoadingListener(listener);
  // Even after the error the loading is reported as ended, or input would stay blocked. The route
  // has let go of its instance and can be opened again.
  expect([loading, stacked(), busyStack.items, router.findRoute('odd')?.instance]).toEqual([
    [true, false],
    [],
    [],
    null,
  ]);

  addTestRoute('missing');
  const error = new Error("Module 'missing' not found.");
  // Unlike the unknown step type, a missing workflow does not throw from the call. It arrives as
  // the result 'error' with the error as additional information.
  expect(await open('missing').getPromise()).toEqual(new StepResult('error', error));
  expect(notifyError).toHaveBeenCalledWith(error);
  expect(stacked()).toEqual([]);
});

// The callbacks get the result of the step before, not that of their own function: the first one
// sees 'start' although its function returns 7. A step with a fixed result does not wait for its
// function, so the promise that never resolves holds up nothing.
test('a function step ends with the result that its parameters define', async () => {
  const results: unknown[] = [];
  const never = new Promise(() => undefined);
  const keep = (_vm: unknown, result: unknown, addInfo: unknown) => void results.push([result, addInfo]);
  addTestRoute(
    'a',
    sequence(
      ['functionStep', { func: () => 7, resultAddInfo: (_vm, result) => `after ${result}` }],
      ['functionStep', { func: keep, result: 'kept' }],
      ['functionStep', { func: keep, result: (_vm, result) => result }],
      ['functionStep', { func: () => never, result: true }],
      ['functionStep'],
    ),
  );
  expect(await open('a').getPromise()).toEqual(new StepResult(true));
  expect(results).toEqual([
    [7, 'after start'],
    ['kept', undefined],
  ]);
});

test('a state step writes to the view model', async () => {
  // A dot in a name leads into a nested object, so 'a.b' writes b into a. A function is called for
  // its value, here with the result 'start'. The step itself ends with 'next'.
  addTestRoute('a', sequence(['setStateStep', { 'a.b': 1, c: (_vm, result) => result }], ['functionStep']));
  const module = open('a');
  expect(vmOf(module)).toMatchObject({ a: { b: 1 }, c: 'start' });
  expect((await module.getPromise()).result).toBe('next');
});

test('a module step opens another module, passes results on to it and ends with its result', async () => {
  addTestRoute('child', waiting());
  addTestRoute(
    'parent',
    sequence(
      ['functionStep', { resultAddInfo: { x: 1 } }],
      ['moduleStep', { route: 'child', moduleParams: () => ({ x: 0, y: 0 }) }],
      ['functionStep', { resultAddInfo: (_vm, _result, addInfo) => addInfo }],
    ),
  );
  const parent = open('parent');
  const child = stack.getTopItem()!;
  // The additional information of the step before wins over the parameters of the module step: x
  // is 1 instead of 0, and y stays 0.
  expect([stacked(), vmOf(child).callParams]).toEqual([['parent', 'child'], { x: 1, y: 0 }]);
  vmOf(child).leave(new StepResult('picked', 5));
  expect(await parent.getPromise()).toEqual(new StepResult('picked', undefined));
  expect([child.state, stacked()]).toEqual(['destroy', []]);
});

test('a module ends with the one that opened it, and others that wait for it continue', async () => {
  addTestRoute('child', waiting());
  addTestRoute('parent', sequence(['moduleStep', { route: 'child' }], ['functionStep']));
  addTestRoute('other', sequence(['moduleStep', { route: 'child' }], ['functionStep']));
  const [parent, other] = [open('parent'), open('other')];
  // Both callers wait for the same child. It is destroyed with the parent, so the step of the
  // other one ends with 'error' instead of waiting for ever.
  parent.destroy();
  expect((await other.getPromise()).result).toBe('error');
  expect(stacked()).toEqual([]);
});

test.each([
  ['moduleStep', { route: 'nowhere' }, [null, undefined], 'There is no route "nowhere".'],
  [
    'workflowStep',
    { workflow: 'nowhere' },
    ['error', 'Workflow not found'],
    'There is no workflow "nowhere".',
  ],
] as const)('a %s without a target logs a warning', async (kind, params, [result, addInfo], warning) => {
  // Returns what the step before handed over, so that the result of the module shows it.
  const keep = (_vm: unknown, ...previous: unknown[]) => previous;
  addTestRoute('a', sequence([kind, params], ['functionStep', { func: keep }]));
  expect((await open('a').getPromise()).result).toEqual([result, addInfo]);
  expect(warn.mock.calls).toEqual([[warning]]);
});

test('a workflow step runs its workflow on the same view model, and the module signals its changes', async () => {
  const nested = waiting();
  addTestRoute('nested', {
    ...nested,
    extendViewmodel: (viewmodel, callParams) => ({
      ...nested.extendViewmodel!(viewmodel, callParams),
      seen: callParams,
    }),
  });
  const outer = sequence(
    ['workflowStep', { workflow: 'nested', workflowParams: { y: 2 } }],
    ['functionStep'],
  );
  const changes: unknown[] = [];
  addTestRoute('a', {
    ...outer,
    // The listener is added while the view model is extended, before the first step, so that the
    // changes of that step are heard too.
    extendViewmodel: ({ module }) =>
      module.workflow.addListener((...values: unknown[]) => changes.push(values)),
  });
  const module = router.routeTo('a', { x: 1, y: 1 })!;
  // The nested workflow gets the parameters of the module, overridden by those of the step: y is 2
  // instead of 1.
  expect(vmOf(module).seen).toEqual({ x: 1, y: 2 });
  // The module's current step is still that of the outer workflow. The recursive call leads down
  // to the one that is really running.
  expect(module.getCurrentStep()?.stepType).toBe('workflowStep');
  expect(module.workflow.getRecursiveWorkflow().name).toBe('nested');
  expect(changes).toContainEqual(['0', 2, '0', 'preparing']);

  vmOf(module).leave('done');
  expect((await module.getPromise()).result).toBe('done');
  await settle();
});
