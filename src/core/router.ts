import type { CallParams } from '../contracts/baseVm';
import { Service } from './dependencyInjection';
import { Module } from './module';
import { Route, type RouteParams } from './route';
import { Signal } from './signal';
import { View } from './view';

type LoadingListener = (isLoading: boolean, loadingId: string, description: string) => unknown;

/** Opens modules by the names of their routes. */
@Service()
export class Router {
  private routes: readonly Route[] = [];
  private readonly loading = new Signal<Parameters<LoadingListener>>();
  private loadings = 0;

  /** Adds a route. It replaces an earlier one of the same name. */
  addRoute(name: string, description: string, params: RouteParams): void {
    this.removeRoute(name);
    this.routes = [...this.routes, new Route(name, description, params)];
  }

  removeRoute(name: string): void {
    this.routes = this.routes.filter(({ route }) => route !== name);
  }

  findRoute(name: string): Route | null {
    return this.routes.find(({ route }) => route === name) ?? null;
  }

  /** Returns -1 if there is no route of this name. */
  findRouteIndex(name: string): number {
    return this.routes.findIndex(({ route }) => route === name);
  }

  /**
   * Returns the module of the route: the running one, or a new one that has done its first steps. Returns null if there
   * is no such route, because not every edition has all of them.
   */
  routeTo(name: string, callParams: CallParams = {}, callingModule?: Module): Module | null {
    const route = this.findRoute(name);
    if (!route) {
      console.warn(`There is no route "${name}".`);
      return null;
    }
    if (route.params.moduleParams.background) return this.openModule(route, callParams, callingModule);

    const loadingId = `require_${++this.loadings}`;
    this.loading.dispatch(true, loadingId, route.description);
    try {
      return this.openModule(route, callParams, callingModule);
    } finally {
      this.loading.dispatch(false, loadingId, route.description);
    }
  }

  /** Replaces a running module by a new one. The old page stays until another one is shown. */
  restart(running: Module): void {
    const { route, callParams } = running;
    const end = () => {
      View.viewChangedEvent.remove(end);
      running.destroy();
    };
    View.viewChangedEvent.add(end);
    running.isDone = true;
    route.unregisterInstance(running);
    this.routeTo(route.route, callParams);
  }

  addLoadingListener(listener: LoadingListener, context?: unknown): void {
    this.loading.add(listener, context);
  }

  removeLoadingListener(listener: LoadingListener, context?: unknown): void {
    this.loading.remove(listener, context);
  }

  private openModule(route: Route, callParams: CallParams, callingModule?: Module): Module {
    const running = route.instance;
    if (running && !running.isDone) {
      running.onRouteTo(callParams, callingModule);
      return running;
    }
    const { params, description } = route;
    const module = new Module(route, description, params, { ...params.callParams, ...callParams });
    module.start(callingModule);
    running?.step('replaced');
    return module;
  }
}
