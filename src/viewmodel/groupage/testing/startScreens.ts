/*
 * Builds a running app around the caller's database and back-end URL, and returns functions that
 * open pages and disturb the connection. The model is started first, then the page container is
 * created, and only then can modules be opened. `setOnline` and `loseAnswers` both replace the
 * transport of the same `WebServiceClient`, so the last call wins.
 */
import { statusMasterData } from '../../../../backend/statuses';
import { depot } from '../../../../backend/tours';
import { ScriptedDrive } from '../../../../platform/testing/drive';
import type { CallParams } from '../../../contracts/baseVm';
import { Container } from '../../../core/dependencyInjection';
import type { SQLitePlugin } from '../../../device/sqlite/plugin';
import { startDrivingDevice } from '../../../model/testing/startDrivingDevice';
import { WebServiceClient } from '../../../model/webservice/client';
import { sendFromNode } from '../../../model/webservice/testing/sendFromNode';
import type { BaseVm } from '../../baseVm';
import type { GroupageVm } from '../../groupageVm';
import { openPage } from '../../testing/openPage';

/**
 * Starts the whole app, with test plugins and with screens on which a test can work. To restart the app, load this
 * module again.
 */
export async function startScreens(
  database: SQLitePlugin,
  backendUrl: string,
  masterData: object = {},
  settings: Record<string, unknown> = {},
) {
  // The order of the spreads decides: callers can replace the status master data and other
  // settings, but `backendCommunication` comes last and always points to the given URL.
  const model = await startDrivingDevice(database, new ScriptedDrive(depot).plugin, {
    masterData: { status: statusMasterData, ...masterData },
    ...settings,
    core: {
      ...(settings.core as object),
      backendCommunication: { backendUrl: `${backendUrl}/DataServices/` },
    },
  });
  document.body.innerHTML = '<div id="zel3pagecontainer"></div>';
  const openModule = (route: string, options: { callParams?: CallParams; settings?: string } = {}): BaseVm =>
    openPage('', { route, ...options }).vm;
  /** Opens a module. Returns its view model for tours. */
  const open = (route: string, callParams: CallParams = {}): GroupageVm =>
    openModule(route, { callParams }).groupage;
  const client = Container.get(WebServiceClient);
  // Being offline is a resolved answer with the outcome 'error', not a rejected promise, and no
  // request is sent.
  const setOnline = (isOnline: boolean): void => {
    client.transport = isOnline
      ? sendFromNode
      : async () => ({ outcome: 'error', readyState: 1, status: 0, statusText: '', response: null });
  };
  /** Loses the next answers, although the requests reach the back-end. */
  const loseAnswers = (count: number): void => {
    // The request is awaited before its answer is dropped. With a count of 2, two answers are lost
    // and the third passes.
    client.transport = async (request) => {
      const answer = await sendFromNode(request);
      return count-- > 0 ? { ...answer, outcome: 'error', readyState: 1, status: 0, response: null } : answer;
    };
  };
  return { model, open, openModule, setOnline, loseAnswers };
}
