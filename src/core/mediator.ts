/*
 * Puts a blocking marker on the busy stack when the router begins to load, and takes it away when
 * the loading ends.
 */
import { BusyItem, BusyItemType } from './busyItem';
import { BusyStack } from './busyStack';
import { Container, Inject, Service } from './dependencyInjection';
import { Router } from './router';

/** Blocks input while the router opens a module. */
@Service()
export class Mediator {
  @Inject(() => Router) private readonly router!: Router;
  @Inject(() => BusyStack) private readonly busyStack!: BusyStack;

  constructor() {
    Container.fillInjectionsOf(this);
  }

  initialize(): void {
    this.router.addLoadingListener(this.onRouterLoading, this);
  }

  destroy(): void {
    this.router.removeLoadingListener(this.onRouterLoading, this);
  }

  onRouterLoading(isLoading: boolean, loadingId: string): void {
    // The marker is found by the id of the loading, so both calls must bring the same one. Without
    // a match nothing happens.
    if (isLoading) new BusyItem(BusyItemType.SYNC, true, loadingId);
    else this.busyStack.findReverse(({ uniqueId }) => uniqueId === loadingId)?.remove();
  }
}
