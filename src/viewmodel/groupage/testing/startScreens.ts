import { statusMasterData } from '../../../../backend/statuses';
import { depot } from '../../../../backend/tours';
import { ScriptedDrive } from '../../../../platform/testing/drive';
import type { CallParams } from '../../../contracts/baseVm';
import { Container } from '../../../core/dependencyInjection';
import type { SQLitePlugin } from '../../../device/sqlite/plugin';
import { startOnRoad } from '../../../model/testing/startOnRoad';
import { WebServiceClient } from '../../../model/webservice/client';
import { sendFromNode } from '../../../model/webservice/testing/sendFromNode';
import type { BaseVm } from '../../baseVm';
import type { GroupageVm } from '../../groupageVm';
import { openPage } from '../../testing/openPage';

/** The whole app, but for the plugins of its device, with screens that a test works on. Loaded anew it is its next start. */
export async function startScreens(
  database: SQLitePlugin,
  backendUrl: string,
  masterData: object = {},
  settings: Record<string, unknown> = {},
) {
  const model = await startOnRoad(database, new ScriptedDrive(depot).plugin, {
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
  /** The tours of a new module. */
  const open = (route: string, callParams: CallParams = {}): GroupageVm =>
    openModule(route, { callParams }).groupage;
  const client = Container.get(WebServiceClient);
  const setOnline = (isOnline: boolean): void => {
    client.transport = isOnline
      ? sendFromNode
      : async () => ({ outcome: 'error', readyState: 1, status: 0, statusText: '', response: null });
  };
  /** As many requests reach the back-end, but their answers are lost. */
  const loseAnswers = (count: number): void => {
    client.transport = async (request) => {
      const answer = await sendFromNode(request);
      return count-- > 0 ? { ...answer, outcome: 'error', readyState: 1, status: 0, response: null } : answer;
    };
  };
  return { model, open, openModule, setOnline, loseAnswers };
}
