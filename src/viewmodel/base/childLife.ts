import { ignoreDependencies } from 'knockout';
import type { CallParams } from '../../contracts/baseVm';
import { joinMembers } from '../../core/joinMembers';
import { type Children, childClasses, childNames } from './children';
import type { Hooks } from './hooks';
import type { Subscriber } from './subscriptions';

type ChildName = keyof Children;

interface Child {
  destroy?(): void;
}

export type MadeChildren = Partial<Record<ChildName, Child>>;

interface Parent extends Subscriber {
  readonly callParams: CallParams;
  readonly madeChildren: MadeChildren;
  readonly isDestroyed: boolean;
}

/** Those that do something before anybody reads them, and when: they are made with the module. */
const actingChildren: Partial<Record<ChildName, (parent: Parent) => boolean>> = {
  // Takes what it goes on with out of the parameters: nobody else is to find it there.
  groupage: ({ callParams }) => !!(callParams.processingRef || callParams.resumeProcessingRef),
  // Hands on what the back-end says of couplings.
  registration: () => true,
};

/** Who calls what a workflow may bring. */
const callers: Partial<Record<keyof Hooks, ChildName>> = {
  onHardwareKeyEvent: 'device',
  onPhoneEvent: 'device',
  onEPaymentMessage: 'periphery',
};

function makeChild(parent: Parent, name: ChildName): Child {
  const ChildClass = childClasses[name] as unknown as new (parent: Parent) => Child;
  // A binding that is the first to read a child depends on nothing that the child reads for itself.
  const child = ignoreDependencies(() => new ChildClass(parent));
  parent.madeChildren[name] = child;
  if (parent.isDestroyed) {
    // Something in the module has gone on after its end.
    for (const subscription of parent.subscriptions.splice(0)) subscription.dispose();
    child.destroy?.();
  }
  return child;
}

/** From now on view models have their children, each from the moment when somebody reads it. */
export function offerChildren(prototype: Parent): void {
  const members = {};
  for (const name of childNames)
    if (childClasses[name])
      Object.defineProperty(members, name, {
        get(this: Parent) {
          return this.madeChildren[name] ?? makeChild(this, name);
        },
        configurable: true,
      });
  joinMembers(prototype, members);
}

export function makeActingChildren(parent: Parent & Children): void {
  for (const name of childNames) if (actingChildren[name]?.(parent)) parent[name];
}

/** A workflow has brought these members: who calls one of them has to be there. */
export function makeCallersOf(parent: Parent & Children, members: object): void {
  for (const [hook, name] of Object.entries(callers)) if (hook in members) parent[name];
}

export function destroyChildren({ madeChildren }: Parent): void {
  for (const name of childNames) madeChildren[name]?.destroy?.();
}
