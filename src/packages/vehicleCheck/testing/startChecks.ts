import { onTestFinished, vi } from 'vitest';
import { startBackend } from '../../../../backend/backend';
import type { Operation } from '../../../../backend/operation';
import { createSqlitePlugin } from '../../../../platform/testing/sqlite';
import type { Module } from '../../../core/module';
import { KillableRun } from '../../../model/repository/testing/killableRun';
import { vehicleCheck } from '../../../settings/vehicleCheck';
import type { BaseVm } from '../../../viewmodel/baseVm';
import '../../../viewmodel/testing/startBackendAndDevice';
// These modules are imported here, because loading them would otherwise count as time of the first test.
import '../../../viewmodel/groupage/testing/startScreens';
import '../registerVehicleCheck';

/** The call parameters of the entry in the main menu. */
const callParams = {
  startView: 'vehicleData',
  type: 'vehicleCheck',
  trailer: 'yes',
  list: { truck: 'truck', trailer: 'trailer' },
};

/** Starts a back-end, and a device on which drivers do whole checks without a browser. */
export async function startChecks(
  settings: Partial<typeof vehicleCheck>,
  operations: Record<string, Operation> = {},
  core: object = {},
) {
  const options = { appFolder: import.meta.dirname, log: () => undefined, open: true, operations };
  const backend = await startBackend(options);
  onTestFinished(() => backend.close());
  const database = createSqlitePlugin();

  /** Starts the app again. The previous run must have been killed. */
  async function startApp() {
    vi.resetModules();
    const { Container } = await import('../../../core/dependencyInjection');
    const { AppInfo } = await import('../../../core/appInfo');
    const { Interactor } = await import('../../../contracts/interactor');
    Container.get(AppInfo).type = 'VEHICLECHECK';
    Container.provide(Interactor, () => ({ interact: (callback: () => void) => callback() }));
    const { startScreens } = await import('../../../viewmodel/groupage/testing/startScreens');
    const run = new KillableRun(database);
    const allSettings = { core, vehicleCheck: { ...vehicleCheck, ...settings } };
    const { model, setOnline } = await startScreens(run.plugin, backend.url, {}, allSettings);
    await model.registration.setDeviceId('WEB1');

    const { registerVehicleCheck, routes } = await import('../registerVehicleCheck');
    const { Router } = await import('../../../core/router');
    const { ViewStep } = await import('../../../core/steps/viewStep');
    registerVehicleCheck();
    const router = Container.get(Router);
    const [name, description, workflow, path] = routes.find(([route]) => route === 'vehicleCheck')!;
    router.addRoute(name, description, { workflow, settings: path, callParams, moduleParams: {} });

    /** Resolves with the step of the next page that is shown. */
    const nextPage = () =>
      new Promise<string>((resolve) => {
        const take = (_viewmodel: unknown, { stepId }: { stepId: string }) => {
          ViewStep.showViewEvent.remove(take);
          resolve(stepId);
        };
        ViewStep.showViewEvent.add(take);
      });
    let module: Module;

    return {
      model,
      setOnline,
      /** Opens the page of the vehicle data from the main menu. */
      async open(): Promise<BaseVm> {
        const page = nextPage();
        module = router.routeTo('vehicleCheck') as Module;
        await page;
        return module.viewmodel as BaseVm;
      },
      /** Ends the page with this result. Resolves with the step of the next page. */
      step(result: string): Promise<string> {
        const page = nextPage();
        module.step(result);
        return page;
      },
      /** Ends the last page of the check. */
      async close(): Promise<void> {
        module.step('next');
        await module.getPromise();
      },
      /**
       * Resolves with true if the work has finished within this number of database calls. Otherwise the app was killed.
       */
      async survives(calls: number, work: () => Promise<unknown>): Promise<boolean> {
        const isAlive = await run.survives(calls, work);
        if (isAlive) await run.survives(Number.POSITIVE_INFINITY, async () => undefined);
        return isAlive;
      },
      /** Kills the app after pending writes are stored. */
      async kill(): Promise<void> {
        await new Promise((resolve) => setTimeout(resolve, 5));
        await model.loadPersistantData('last');
        await run.survives(0, async () => undefined);
      },
    };
  }
  return { backend, startApp };
}
