// @vitest-environment jsdom
import { beforeEach, describe, expect, test, vi } from 'vitest';
import { AppStack } from '../core/appStack';
import { Container } from '../core/dependencyInjection';
import type { Module } from '../core/module';
import { Router } from '../core/router';
import '../core/testing/testLanguage';
import '../core/testing/testTemplates';
import { vmOf } from '../core/testing/testVm';
import { UserPackage } from '../core/userPackage';
import { OpenCheck } from './openCheck';

const router = Container.get(Router);
const stack = Container.get(AppStack);
const openCheck = Container.get(OpenCheck);
let ends = 0;
openCheck.endedEvent.add(() => ends++);

const userPackage = Container.get(UserPackage);
userPackage.registerTemplate('page', '<div></div>');
// Serves as the check and as any other page. From `page`, the result `ask` opens the route `other`
// as a question, and other results lead to `wait`. That step stays pending on the promise `left`
// until a test calls `leave`, which `extendViewmodel` puts on the view model.
userPackage.registerWorkflow('waiting', {
  extendViewmodel: (viewmodel) => ({
    left: new Promise((resolve) => Object.assign(viewmodel, { leave: resolve })),
  }),
  steps: [
    { id: 'page', type: 'viewStep', params: { template: 'page' } },
    { id: 'ask', type: 'moduleStep', params: { route: 'other' } },
    { id: 'wait', type: 'functionStep', params: { func: ({ left }) => left } },
    { id: 'end', type: 'functionStep', params: {}, final: true },
  ],
  flow: [
    { steps: 'start', results: 'every', followStep: 'page' },
    { steps: 'page', results: 'ask', followStep: 'ask' },
    { steps: 'page', results: 'every', followStep: 'wait' },
    { steps: 'wait', results: 'every', followStep: 'end' },
  ],
});
userPackage.registerWorkflow('asking', {
  steps: [
    { id: 'check', type: 'moduleStep', params: { route: 'vehicleCheck' } },
    { id: 'end', type: 'functionStep', params: {}, final: true },
  ],
  flow: [
    { steps: 'start', results: 'every', followStep: 'check' },
    { steps: 'check', results: 'every', followStep: 'end' },
  ],
});
for (const [name, workflow] of Object.entries({
  vehicleCheck: 'waiting',
  other: 'waiting',
  asking: 'asking',
}))
  router.addRoute(name, name, { workflow, settings: name, callParams: {}, moduleParams: {} });

const open = (name: string) => router.routeTo(name) as Module;

beforeEach(() => {
  // Modules are destroyed from the top down until the stack is empty. `ends` is reset only
  // afterwards, because removing a check that is still open signals its end and would be counted.
  for (let top = stack.getTopItem(); top; top = stack.getTopItem()) top.destroy();
  document.body.innerHTML = '<div id="zel3pagecontainer"></div>';
  ends = 0;
});

test.each<[string, (check: Module) => unknown]>([
  ['is signed', (check) => openCheck.end(check)],
  [
    'is given up',
    (check) => {
      // `abort` leads to the step `wait`, where the check is still open. It ends only when `leave`
      // resolves the promise and the workflow runs through its final step.
      check.step('abort');
      vmOf(check).leave('abort');
    },
  ],
  ['is closed', (check) => check.destroy()],
])('a check is open until it %s, and its end is signalled once', async (_name, end) => {
  await openCheck.waitUntilEnded();
  // No check is open here, so an end would be signalled if the name of the removed workflow were
  // not compared.
  open('other').destroy();
  const check = open('vehicleCheck');
  open('other').destroy();
  let hasEnded = false;
  const ending = openCheck.waitUntilEnded().then(() => {
    hasEnded = true;
  });
  await Promise.resolve();
  expect([openCheck.isOpen(), hasEnded, ends]).toEqual([true, false, 0]);
  end(check);
  await ending;
  // A signed check is still on the stack here. Its removal must not signal a second end, which
  // `isDone` prevents.
  check.destroy();
  expect([openCheck.isOpen(), ends]).toEqual([false, 1]);
});

test.each<[string, (check: Module) => unknown]>([
  ['closes its last page', (check) => check.destroy()],
  ['puts the device away', () => openCheck.notePresence(false)],
])('a check is left when the driver has signed it and %s', async (_, leave) => {
  await openCheck.waitUntilLeft();
  const check = open('vehicleCheck');
  let isLeft = false;
  const leaving = openCheck.waitUntilLeft().then(() => {
    isLeft = true;
  });
  const isStillThere = async () => {
    // A timer runs after the pending promise callbacks, so the loop in `waitUntilLeft` has had its
    // chance to react to the event.
    await new Promise((resolve) => setTimeout(resolve));
    return !isLeft;
  };
  // The device is put away, but the check is neither signed nor past the hour, so the wait goes
  // on.
  openCheck.notePresence(false);
  expect(await isStillThere(), 'the driver walks round the vehicle').toBe(true);
  openCheck.notePresence(true);
  openCheck.end(check);
  open('other').destroy();
  expect(await isStillThere(), 'the driver reads the result').toBe(true);
  leave(check);
  await leaving;
});

const MINUTE = 60_000;
const touch = (target: Element = document.body, type = 'mousedown') =>
  target.dispatchEvent(new Event(type, { bubbles: true }));
const skip = (minutes: number) => vi.setSystemTime(Date.now() + minutes * MINUTE);
const isAtWork = () => openCheck.isDriverAtWork();

describe('a driver', () => {
  beforeEach(() => {
    // Only `Date` is faked, so timers and promises run as usual. The touch sets the time of the
    // last touch, and the minute after it outlasts the half minute that a touch after a longer
    // break begins.
    vi.useFakeTimers({ toFake: ['Date'] });
    touch();
    skip(1);
    return () => vi.useRealTimers();
  });

  test('is at work on an opened check until an hour after the last touch', () => {
    open('vehicleCheck');
    expect(isAtWork()).toBe(true);
    skip(59);
    touch();
    skip(59);
    expect(isAtWork()).toBe(true);
    skip(2);
    expect(isAtWork()).toBe(false);
  });

  test('is at work on a check that has opened by itself from the first touch on it', () => {
    openCheck.openAutomatically({});
    expect(isAtWork()).toBe(false);
    const other = open('other');
    touch();
    expect(isAtWork(), 'below another page').toBe(false);
    other.destroy();
    touch();
    expect(isAtWork()).toBe(true);
    // The touch on the other page renews the time of the last touch, so 118 minutes after the last
    // touch on the check only 59 count.
    open('other');
    skip(59);
    touch();
    skip(59);
    expect(isAtWork(), 'work on another page is no break').toBe(true);
  });

  test('is not at work for half a minute after a longer break, unless they enter something', () => {
    document.body.insertAdjacentHTML('beforeend', '<a><i></i></a><input>');
    const [icon, field] = [...document.querySelectorAll('i, input')] as [Element, Element];
    const entries: [type: string, target: Element][] = [
      ['click', icon],
      ['input', field],
    ];
    open('vehicleCheck');
    for (const [type, target] of entries) {
      skip(61);
      // The first of these events begins the half minute. The click on the text field does not end
      // it, but typing or a click on the icon does, because the icon lies in a link.
      for (const event of ['touchstart', 'mousedown', 'click']) touch(field, event);
      expect(isAtWork()).toBe(false);
      touch(target, type);
      expect([type, isAtWork()]).toEqual([type, true]);
    }
    skip(61);
    const other = open('other');
    // The half minute passes, but the entry went to the page above, so the check still counts as
    // untouched until it is touched itself.
    touch(field, 'input');
    skip(1);
    expect(isAtWork(), 'the driver has not seen the check').toBe(false);
    other.destroy();
    touch();
    expect(isAtWork()).toBe(true);
    skip(61);
    touch();
    // 0.6 minutes are 36 seconds, more than the 30 seconds of the delay.
    skip(0.6);
    expect(isAtWork()).toBe(true);
  });

  test('has left the check when somebody takes up the device after a longer break', async () => {
    open('vehicleCheck');
    const leaving = openCheck.waitUntilLeft();
    skip(61);
    // The hour has run out, but the waiting loop looks again only when an event arrives, which
    // `notePresence` sends.
    openCheck.notePresence(true);
    await leaving;
  });

  test('is at work on a check for which another screen waits, however long the break', () => {
    open('asking');
    skip(61);
    expect(isAtWork()).toBe(true);
  });

  test('is not at work after an hour without a touch if another screen has opened the check, but does not wait for it', () => {
    router.routeTo('vehicleCheck', {}, open('other'));
    skip(61);
    expect(isAtWork()).toBe(false);
  });

  test('is not at work after an hour without a touch while a question of the check is open', async () => {
    open('vehicleCheck').step('ask');
    await expect.poll(() => stack.getTopItem()?.workflow.name).toBe('other');
    expect(isAtWork()).toBe(true);
    skip(61);
    expect(isAtWork()).toBe(false);
    openCheck.restart();
    expect(stack.getActiveWorkflowList(), 'the question is closed').toEqual(['vehicleCheck']);
  });

  test('is at work while an entry is being stored, even right after a longer break', async () => {
    const check = open('vehicleCheck');
    skip(61);
    touch();
    // `next` leads to the function step `wait`, in which the times are not looked at.
    check.step('next');
    await new Promise((resolve) => setTimeout(resolve));
    expect(isAtWork()).toBe(true);
  });
});

test('a check starts again below the page that covers it, and others still wait for its end', () => {
  const check = open('vehicleCheck');
  const other = open('other');
  openCheck.restart();
  const next = stack.getModulesForWorkflow('vehicleCheck').at(-1)!;
  // The old check is replaced without a signalled end, so whoever waits for the end keeps waiting.
  expect([stack.getTopItem(), openCheck.isOpen(), ends]).toEqual([other, true, 0]);
  other.destroy();
  expect([stack.getTopItem(), check.state, document.querySelectorAll('.mox-page').length]).toEqual([
    next,
    'destroy',
    1,
  ]);
});
