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
 * Children that may have to be created with the module, not at their first use. Each function returns whether this is
 * necessary.
 */
const eagerChildren: Partial<Record<ChildName, (parent: Parent) => boolean>> = {
  // The constructor of `GroupageVm` removes the processing from the call parameters, because no other code may find it
  // there.
  groupage: ({ callParams }) => !!(callParams.processingRef || callParams.resumeProcessingRef),
  // The registration has to apply the couplings that the back-end reports, even before its first use.
  registration: () => true,
};

/**
 * For each hook (see `hooks.ts`), the child that calls it. If a workflow adds the hook, this child has to be created at
 * once.
 */
const hookCallers: Partial<Record<keyof Hooks, ChildName>> = {
  onHardwareKeyEvent: 'device',
  onPhoneEvent: 'device',
  onEPaymentMessage: 'periphery',
};

function makeChild(parent: Parent, name: ChildName): Child {
  const ChildClass = childClasses[name] as unknown as new (parent: Parent) => Child;
  // The child may be created while a binding is evaluated. Values that only its constructor reads must not update this
  // binding later.
  const child = ignoreDependencies(() => new ChildClass(parent));
  parent.madeChildren[name] = child;
  if (parent.isDestroyed) {
    // The module has already ended, but some of its work still needs the child. So the new child's listeners are
    // removed at once.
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
