import { CodeBinder, type Evaluator } from '../core/codeBinder';
import { Container } from '../core/dependencyInjection';
import { Device } from '../device/device';
import { LocationManager } from '../device/locationManager';
import { Mdm } from '../device/mdm';
import { Model } from '../model/model';
import { GeoModule } from '../model/positions/geoModule';
import { Registration } from '../model/registration/registration';
import { logSupportAnswer, toJsonText } from './supportLog';
import { createScriptScope } from './supportScope';

export interface DebugPush {
  type?: string;
  query?: string;
  enabled?: boolean;
  script?: string;
}

export interface CommandPush {
  Command?: string;
  /** The category of online tasks to delete. */
  Category?: number | string;
}

const answerDebug = (text: string, values: Record<string, unknown>) =>
  logSupportAnswer(text, values, '_handleDebugPush');

async function queryDatabase(query = ''): Promise<void> {
  try {
    const { rows, insertId, rowsAffected } = await Container.get(Model).queryDatabase(query);
    answerDebug('QueryDB Result', {
      query,
      rows: toJsonText({ length: rows.length, items: [...rows] }),
      insertId: toJsonText(insertId),
      rowsAffected: toJsonText(rowsAffected),
    });
  } catch (error) {
    answerDebug('QueryDB Result', { query, error: toJsonText(error) });
  }
}

/** Compiles an expression, or statements that may return something. */
function compileScript(script: string, scope: object): Evaluator {
  const codeBinder = Container.get(CodeBinder);
  // Uses an object that inherits from the model, so that assignments of a script do not change the model itself.
  const model = Object.create(Container.get(Model));
  try {
    return codeBinder.createBinding(script, model, scope);
  } catch {
    return codeBinder.createBinding(script, model, scope, [], false);
  }
}

function toReadable(value: unknown): string {
  try {
    return toJsonText(value) ?? String(value);
  } catch {
    return String(value);
  }
}

/** Runs a script, and logs its result. Only the back-end with which the device has authenticated can send one. */
function evaluateScript(script: string, scope: object): void {
  const answer = (values: object) => answerDebug('Evaluating Script Result', { script, ...values });
  try {
    answer({ result: toReadable(compileScript(script, scope).call(createScriptScope(scope))) });
  } catch (error) {
    const { message, stack } = error instanceof Error ? error : new Error(String(error));
    answer({ error: message, stack });
  }
}

/** @param scope its members are variables of the scripts, in addition to those of the model */
export function debug({ type, query, enabled, script }: DebugPush, scope: object): unknown {
  const model = Container.get(Model);
  const evaluate = () => evaluateScript(script ?? '', scope);
  const actions: Partial<Record<string, () => unknown>> = {
    deleteDB: () => model.deleteDatabase().then(() => Container.get(LocationManager).reloadWebApp()),
    queryDB: () => queryDatabase(query),
    copyApplicationDB: () => model.copyApplicationDB(),
    setDebuggingModeEnabled: () => Container.get(Device).setDebuggingModeEnabled(!!enabled),
    evaluateScript: evaluate,
    evalJS: evaluate,
  };
  return actions[type ?? '']?.();
}

export function executeCommand({ Command, Category }: CommandPush): unknown {
  const model = Container.get(Model);
  const device = Container.get(Device);
  const mdm = Container.get(Mdm);
  const actions: Partial<Record<string, () => unknown>> = {
    SEND_DATABASE: () => model.sendApplicationDB(),
    REBOOT: () => mdm.reboot(),
    CLEAR_USER_DATA: () => device.clearOwnAppUserData(),
    SEND_DEVICE_INFO: () => model.requestSetDeviceInfo(),
    UNLOCK_DEVICE: () => model.unlockDisplay(),
    RESTART_LAUNCHER: () => mdm.startLauncher(),
    ENABLE_DEBUGGING_MODE: () => device.setDebuggingModeEnabled(true),
    // Without a category, all online tasks would be deleted.
    CLEAR_ONLINE_TASKS: () => Category && model.onlineTasks.clear(Number(Category)),
  };
  return actions[Command ?? '']?.();
}

export function showRegistration(): void {
  const registration = Container.get(Registration).getRegistration();
  logSupportAnswer('Current registration', { registration: toJsonText(registration) });
}

export async function showBluetooth(): Promise<void> {
  const model = Container.get(Model);
  const read = async (type: string) => toJsonText(await model.getBluetoothDeviceData(type, false));
  logSupportAnswer('Current bluetooth', {
    dravik: await read('DRAVIK'),
    headset: await read('HEADSET'),
    carbox: await read('CARBOX'),
  });
}

export function showPosition(): void {
  const geoModule = Container.get(GeoModule);
  const { systemTime, quality, coord } = geoModule.lastPosition();
  logSupportAnswer(
    'Current GPS status',
    {
      provider: geoModule.getGpsProviderStatus(),
      enabled: geoModule.getGpsEnabledStatus(),
      activity: geoModule.getGpsActivityStatus(),
      'time to 1st fix': geoModule.getGpsTimeToFirstFix(),
      systemTime,
      typeOfFix: quality.typeOfFix,
      accuracyInMeters: quality.accuracyInMeters,
      nrOfSatellites: quality.nrOfSatellites,
      hdop: quality.hdop,
      datetimeScalar: coord.datetimeScalar,
      datetime: coord.datetime.toISOString(),
      latitude: coord.latitude,
      longitude: coord.longitude,
      altitude: coord.altitude,
      heading: coord.heading,
      speed: coord.speed,
    },
    undefined,
    'geo',
  );
}
