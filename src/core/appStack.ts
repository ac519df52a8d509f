import { BackNavigation } from './backNavigation';
import { Service } from './dependencyInjection';
import { TypedEventEmitter } from './events';
import type { Module } from './module';

export interface StackEntry {
  readonly item: Module;
  /** The modules that opened this one and wait for its end. */
  readonly callingModules: Set<Module>;
}

/** The modules that have pages to show, the lowest first. The user sees the last one, the active module. */
@Service()
export class AppStack {
  private readonly activeModuleEmitter = new TypedEventEmitter<Module>();
  readonly onActiveModuleChanged = this.activeModuleEmitter.event;
  private readonly removedModuleEmitter = new TypedEventEmitter<Module>();
  readonly onModuleRemoved = this.removedModuleEmitter.event;
  private content: readonly StackEntry[] = [];
  private readonly backNavigation = new BackNavigation(() => {
    const top = this.getTopItem();
    top?.onNotifyBack();
    return !!top;
  });

  /**
   * Puts a module on top, together with the modules that it opened. A top module with `forceTopMost` stays above them.
   */
  push(module: Module, callingModule?: Module): void {
    const known = this.getStackEntry(module)?.entry;
    const entry: StackEntry = known ?? { item: module, callingModules: new Set() };
    if (callingModule) entry.callingModules.add(callingModule);
    const moved = known ? this.getCallingChain(known) : [entry];
    const previousTop = this.getTopEntry();
    const isKept = previousTop?.item.routeParams.moduleParams.forceTopMost;
    const upper = isKept ? [...moved.filter((other) => other !== previousTop), previousTop] : moved;
    this.content = [...this.content.filter((other) => !upper.includes(other)), ...upper];
    this.backNavigation.keepPosition();
    if (this.getTopEntry() === previousTop) return;
    previousTop?.item.onDeactivate();
    this.activateTop();
  }

  remove(module: Module): void {
    if (!this.hasItem(module)) return;
    const wasTop = this.isTopItem(module);
    this.content = this.content.filter(({ item }) => item !== module);
    if (wasTop && this.content.length > 0) {
      this.backNavigation.keepPosition();
      this.activateTop();
    }
    this.removedModuleEmitter.emit(module);
  }

  /** Called when the user wants to go back. */
  notifyBack(): void {
    this.getTopItem()?.onNotifyBack();
  }

  /** The active module. */
  getTopItem(): Module | undefined {
    return this.getTopEntry()?.item;
  }

  isTopItem(module: Module): boolean {
    return this.getTopItem() === module;
  }

  hasItem(module: Module): boolean {
    return !!this.getStackEntry(module);
  }

  getStackEntry(module: Module): { entry: StackEntry; index: number } | null {
    const index = this.content.findIndex(({ item }) => item === module);
    return index < 0 ? null : { entry: this.content[index], index };
  }

  /**
   * Returns the names of the workflows on the stack, the lowest module first. A workflow has the description of its
   * route as name.
   */
  getActiveWorkflowList(): string[] {
    return this.content.map(({ item }) => item.workflow.name).filter((name) => name);
  }

  isWorkflowActive(name: string): boolean {
    return this.getActiveWorkflowList().includes(name);
  }

  getModulesForWorkflow(name: string): Module[] {
    return this.content.map(({ item }) => item).filter(({ workflow }) => workflow.name === name);
  }

  private getTopEntry(): StackEntry | undefined {
    return this.content[this.content.length - 1];
  }

  private activateTop(): void {
    const module = this.getTopItem() as Module;
    module.onActivate();
    this.activeModuleEmitter.emit(module);
  }

  /**
   * Returns the entry, followed by the entry that its module has opened, then the entry that this second module has
   * opened, and so on. If a module has opened several others, only the lowest is included.
   */
  private getCallingChain(first: StackEntry): StackEntry[] {
    const chain: StackEntry[] = [];
    for (let next: StackEntry | undefined = first; next; ) {
      chain.push(next);
      const { item }: StackEntry = next;
      // Two modules may have opened each other, so an entry that is already in the chain is not added again.
      next = this.content.find((entry) => entry.callingModules.has(item) && !chain.includes(entry));
    }
    return chain;
  }
}
