// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest';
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
userPackage.registerWorkflow('waiting', {
  extendViewmodel: (viewmodel) => ({
    left: new Promise((resolve) => Object.assign(viewmodel, { leave: resolve })),
  }),
  steps: [
    { id: 'page', type: 'viewStep', params: { template: 'page' } },
    { id: 'wait', type: 'functionStep', params: { func: ({ left }) => left } },
    { id: 'end', type: 'functionStep', params: {}, final: true },
  ],
  flow: [
    { steps: 'start', results: 'every', followStep: 'page' },
    { steps: 'page', results: 'every', followStep: 'wait' },
    { steps: 'wait', results: 'every', followStep: 'end' },
  ],
});
for (const name of ['vehicleCheck', 'other'])
  router.addRoute(name, name, { workflow: 'waiting', settings: name, callParams: {}, moduleParams: {} });

const open = (name: string) => router.routeTo(name) as Module;

beforeEach(() => {
  for (let top = stack.getTopItem(); top; top = stack.getTopItem()) top.destroy();
  document.body.innerHTML = '<div id="zel3pagecontainer"></div>';
  ends = 0;
});

test.each<[string, (check: Module) => unknown]>([
  ['is signed', (check) => openCheck.end(check)],
  [
    'is given up',
    (check) => {
      check.step('abort');
      vmOf(check).leave('abort');
    },
  ],
  ['goes with its module', (check) => check.destroy()],
])('a check is open until it %s, and others hear of that once', async (_name, end) => {
  await openCheck.untilEnded();
  open('other').destroy();
  const check = open('vehicleCheck');
  open('other').destroy();
  let hasEnded = false;
  const ending = openCheck.untilEnded().then(() => {
    hasEnded = true;
  });
  await Promise.resolve();
  expect([openCheck.isOpen(), hasEnded, ends]).toEqual([true, false, 0]);
  end(check);
  await ending;
  check.destroy();
  expect([openCheck.isOpen(), ends]).toEqual([false, 1]);
});

const MINUTE = 60_000;
const touch = () => document.body.dispatchEvent(new Event('mousedown'));

test('a driver is at work from his first touch on a check until an hour after the last one', async () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  const sleep = (minutes: number) => vi.setSystemTime(Date.now() + minutes * MINUTE);
  const isAtWork = () => openCheck.isDriverAtWork();
  touch();
  const check = open('vehicleCheck');
  expect(isAtWork()).toBe(false);
  touch();
  expect(isAtWork()).toBe(true);
  sleep(59);
  expect(isAtWork()).toBe(true);
  touch();
  sleep(61);
  expect(isAtWork()).toBe(false);
  // The office may have changed something while the device slept.
  touch();
  expect(isAtWork()).toBe(false);
  check.step('next');
  await new Promise((resolve) => setTimeout(resolve));
  expect(isAtWork(), 'his entry is being stored').toBe(true);
  check.destroy();
  open('vehicleCheck');
  touch();
  expect(isAtWork()).toBe(false);
  sleep(0.6);
  expect(isAtWork()).toBe(true);
  vi.useRealTimers();
});

test('a check begins anew below what lies above it, and keeps others waiting as before', () => {
  const check = open('vehicleCheck');
  const other = open('other');
  openCheck.beginAnew();
  const next = stack.getModulesForWorkflow('vehicleCheck').at(-1)!;
  expect([stack.getTopItem(), openCheck.isOpen(), ends]).toEqual([other, true, 0]);
  other.destroy();
  expect([stack.getTopItem(), check.state, document.querySelectorAll('.mox-page').length]).toEqual([
    next,
    'destroy',
    1,
  ]);
});
