import { ignoreDependencies } from 'knockout';
import type { CallParams } from '../../contracts/baseVm';
import { applyMixin } from '../../core/applyMixin';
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

/**
 * Children that have to act before their first use, each with the condition for it. They are created with the module.
 */
const eagerChildren: Partial<Record<ChildName, (parent: Parent) => boolean>> = {
  // Removes the processing from the call parameters, because nothing else may find it there.
  groupage: ({ callParams }) => !!(callParams.processingRef || callParams.resumeProcessingRef),
  // Applies the couplings that the back-end reports.
  registration: () => true,
};

/** The child that calls a hook, by the name of the hook. Workflows add hooks to their view model. */
const hookCallers: Partial<Record<keyof Hooks, ChildName>> = {
  onHardwareKeyEvent: 'device',
  onPhoneEvent: 'device',
  onEPaymentMessage: 'periphery',
};

function makeChild(parent: Parent, name: ChildName): Child {
  const ChildClass = childClasses[name] as unknown as new (parent: Parent) => Child;
  // The binding that is the first to use a child must not depend on everything that its constructor reads.
  const child = ignoreDependencies(() => new ChildClass(parent));
  parent.madeChildren[name] = child;
  if (parent.isDestroyed) {
    // Some work of the module has continued after its end. The new child must not leave any listeners.
    for (const subscription of parent.subscriptions.splice(0)) subscription.dispose();
    child.destroy?.();
  }
  return child;
}

/** Adds a getter for each child to the view model. The first read creates the child. */
export function defineChildGetters(prototype: Parent): void {
  const members = {};
  for (const name of childNames)
    if (childClasses[name])
      Object.defineProperty(members, name, {
        get(this: Parent) {
          return this.madeChildren[name] ?? makeChild(this, name);
        },
        configurable: true,
      });
  applyMixin(prototype, members);
}

export function createEagerChildren(parent: Parent & Children): void {
  for (const name of childNames) if (eagerChildren[name]?.(parent)) parent[name];
}

/** Creates the children that call one of these members, which a workflow has added. */
export function createHookCallers(parent: Parent & Children, members: object): void {
  for (const [hook, name] of Object.entries(hookCallers)) if (hook in members) parent[name];
}

export function destroyChildren({ madeChildren }: Parent): void {
  for (const name of childNames) madeChildren[name]?.destroy?.();
}
