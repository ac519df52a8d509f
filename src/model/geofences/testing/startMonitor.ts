import { moment } from '../../../core/date';
import { Container } from '../../../core/dependencyInjection';
import { Signal } from '../../../core/signal';
import { MdSettings } from '../../../masterData/mdSettings';
import { GeoFence } from '../../data/geoFence';
import { GeoPosition } from '../../data/geoPosition';
import { GeoModule } from '../../positions/geoModule';
import type { LastHalt } from '../../positions/trackRecorder';
import { modelWith } from '../../testing/modelWith';
import { GroupageCache } from '../../tourData/groupageCache';
import { GeoFenceMonitor } from '../geoFenceMonitor';

/** Returns a circle of 100 m around a point that is this far north of the equator. */
export const circle = (metres: number, members: Partial<GeoFence> = {}): GeoFence =>
  Object.assign(new GeoFence(), {
    type: 'CIRCLE',
    geoCoordinateList: [{ latitude: metres / 111_320, longitude: 0 }],
    radius: 100,
    leaveTypeList: ['LEAVING'],
    ...members,
  });

/**
 * Starts the monitor, with a vehicle on a road from the equator to the north. `takeReports` returns what the monitor
 * has reported since the last call.
 *
 * @param positions used instead of the positions on this road
 * @param members further members of the model
 */
export function startMonitor(geoFencing: object, positions?: GeoModule, members: object = {}) {
  const settings = Container.get(MdSettings);
  const configure = (changed: object) =>
    settings.setTemporarySettings({ core: { geoFencing: { mode: 'periodical', ...changed } } });
  configure(geoFencing);
  let position: GeoPosition | null = null;
  let halt: LastHalt | null = null;
  const drivingState = new Signal<unknown[]>();
  const geoModule = {
    getSurePosition: () => position,
    lastGoodPosition: () => position,
    getLastHalt: () => halt,
    addDrivingStateChangedListener: drivingState.add,
  };
  Container.provide(GeoModule, () => positions ?? (geoModule as unknown as GeoModule));
  const monitor = new GeoFenceMonitor();
  const reports: unknown[] = [];
  const stored = { visits: '{}' };
  const router = {
    routeTo(route: string, params: { status?: unknown[] }) {
      reports.push(...(params.status ?? [[route, params]]));
      return null;
    },
  };
  const save = async (_name: string, text: string) => {
    stored.visits = text;
  };
  Object.assign(monitor, { router, texts: { save } });
  const model = modelWith({
    mdSettings: settings,
    router,
    geoFenceMonitor: monitor,
    groupageCache: Container.get(GroupageCache),
    openWork: { getResumableProcessings: () => [] },
    isWorkflowActive: () => false,
    saveActivityStatus: async (value: string) => void reports.push(value),
    ...members,
  });
  monitor.initialize(model);
  return {
    monitor,
    model,
    configure,
    stored,
    /** Moves the vehicle to a place on the road, in metres. Null: the position is unknown. */
    drive(metres: number | null, speed = 0): void {
      if (halt && speed > 0) halt.isOver = true;
      position = metres === null ? null : new GeoPosition();
      const datetimeScalar = Date.now() / 1000;
      if (position) Object.assign(position.coord, { latitude: metres! / 111_320, speed, datetimeScalar });
    },
    stop(): void {
      halt = { time: moment(), isOver: false };
      drivingState.dispatch(halt.time, position, 0);
    },
    takeReports: () => reports.splice(0),
  };
}
