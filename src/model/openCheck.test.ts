import { beforeEach, expect, test } from 'vitest';
import { AppStack } from '../core/appStack';
import { Container } from '../core/dependencyInjection';
import type { Module } from '../core/module';
import { Router } from '../core/router';
import { vmOf } from '../core/testing/testVm';
import { UserPackage } from '../core/userPackage';
import { OpenCheck } from './openCheck';

const router = Container.get(Router);
const stack = Container.get(AppStack);
const openCheck = Container.get(OpenCheck);
let ends = 0;
openCheck.endedEvent.add(() => ends++);

Container.get(UserPackage).registerWorkflow('waiting', {
  extendViewmodel: (viewmodel) => ({
    left: new Promise((resolve) => Object.assign(viewmodel, { leave: resolve })),
  }),
  steps: [
    { id: 'wait', type: 'functionStep', params: { func: ({ left }) => left } },
    { id: 'end', type: 'functionStep', params: {}, final: true },
  ],
  flow: [
    { steps: 'start', results: 'every', followStep: 'wait' },
    { steps: 'wait', results: 'every', followStep: 'end' },
  ],
});
for (const name of ['vehicleCheck', 'other'])
  router.addRoute(name, name, { workflow: 'waiting', settings: name, callParams: {}, moduleParams: {} });

const open = (name: string) => router.routeTo(name) as Module;

beforeEach(() => {
  for (let top = stack.getTopItem(); top; top = stack.getTopItem()) top.destroy();
  ends = 0;
});

test.each<[string, (check: Module) => unknown]>([
  ['is signed', (check) => openCheck.end(check)],
  ['is given up', (check) => vmOf(check).leave('abort')],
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
