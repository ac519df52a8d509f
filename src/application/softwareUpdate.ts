import type { UpdateConstraints } from '../../platform/plugins';
import { AppInfo } from '../core/appInfo';
import { Container } from '../core/dependencyInjection';
import { ignoreError } from '../core/ignoreError';
import { Router } from '../core/router';
import { Store } from '../device/store';
import { MdSettings } from '../masterData/mdSettings';
import { Model } from '../model/model';

export interface InstallationPush {
  Type?: string;
  Version?: string;
  /** Installs the version even if the device already has it. */
  Force?: boolean;
  Constraints?: UpdateConstraints;
}

const RETRY_TIME = 60_000;

let retryTimer: ReturnType<typeof setInterval> | undefined;

/** Whether the store app or the app itself can install a new version. */
const isPossible = (): boolean =>
  Container.get(Store).isAvailable() || !!Container.get(MdSettings).getSettings('core.standalone.selfUpdate');

function startUpdate(version: string, force: boolean): void {
  const store = Container.get(Store);
  if (store.isAvailable()) store.startUpdate(version, force).catch(ignoreError);
  else Container.get(Router).routeTo('standaloneUpdate');
}

/** Installs another version of the app, as soon as that does not disturb the driver. */
export function installVersion({ Type, Version = '', Force = false, Constraints }: InstallationPush): void {
  if (Type !== 'QORE_APK') return;
  clearInterval(retryTimer);
  if (Version === Container.get(AppInfo).version && !Force) return;
  const isDone = (): boolean => {
    if (!isPossible()) return true;
    if (!Container.get(Model).checkUpdateConstraints(Constraints)) return false;
    startUpdate(Version, Force);
    return true;
  };
  if (isDone()) return;
  retryTimer = setInterval(() => isDone() && clearInterval(retryTimer), RETRY_TIME);
}
