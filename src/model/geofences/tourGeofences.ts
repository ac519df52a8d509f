import { Container, Inject, Service } from '../../core/dependencyInjection';
import { MdSettings } from '../../masterData/mdSettings';
import type { GroupageSet } from '../data/groupage/groupageSet';
import type { TransactionMatch } from '../data/groupage/transactionMatch';
import { OrderState } from '../data/orderState';
import type { ProcessedTask } from '../data/task/processing';
import { gather } from '../data/task/relatives';
import { OpenWork } from '../driverWork/openWork';
import { Processings } from '../driverWork/processings';
import type { ResumableProcessing } from '../driverWork/resumable';
import { GroupageCache } from '../tourData/groupageCache';
import { GeoFenceMonitor } from './geoFenceMonitor';
import { PlaceGeofences } from './placeGeofences';

/** The order of the checkpoints, if stops are combined by checkpoint. */
const checkpoints = [
  'GROUPAGE_SERVICE_DELIVERY',
  'GROUPAGE_SERVICE_PICKUP',
  'CARGO_PRECARRIER_UNLOAD',
  'CARGO_PRECARRIER_LOAD',
  'CARGO_CARRIER_UNLOAD',
  'CARGO_CARRIER_LOAD',
  'GROUPAGE_SERVICE_DELIVERY_EMPTIES',
  'GROUPAGE_SERVICE_PICKUP_EMPTIES',
  'GROUPAGE_SERVICE_HD_DELIVERY',
  'GROUPAGE_SERVICE_HD_PICKUP',
  'GROUPAGE_SERVICE_HD_PICKUP_RETURNS',
];

type Groups = readonly TransactionMatch[];

/** Functions that return the groups of stops with a common geofence, by the `transactionMatchMode` of the settings. */
const groupings: Record<string, ((set: GroupageSet) => Groups) | undefined> = {
  all: (set) => set.traMatchCon(),
  process: (set) => gather([] as TransactionMatch[], set.process(), (tour) => tour.traMatchCon()),
  checkpoint: (set) =>
    gather([] as TransactionMatch[], checkpoints, (checkpoint) =>
      set.traMatchCon().filter(([first]) => first!.checkpoint === checkpoint),
    ),
};

/** Updates the geofences of the stops when the tour or the settings change. */
@Service()
export class TourGeofences {
  @Inject(() => Processings) private readonly processings!: Processings;
  @Inject(() => PlaceGeofences) private readonly placeGeofences!: PlaceGeofences;
  @Inject(() => MdSettings) private readonly mdSettings!: MdSettings;
  @Inject(() => GeoFenceMonitor) private readonly geoFenceMonitor!: GeoFenceMonitor;
  @Inject(() => GroupageCache) private readonly groupageCache!: GroupageCache;
  @Inject(() => OpenWork) private readonly openWork!: OpenWork;

  /** The settings that were applied last. */
  private geoFencingSwitches = '';

  constructor() {
    Container.fillInjectionsOf(this);
    this.processings.workEndedEvent.add((tasks) => this.updateGeoFencingStates(tasks));
  }

  /** Applies the settings at once, instead of with the next update of the tour. */
  applyGeoFencingSettings(): void {
    this.placeGeofences.checkForGeofenceUpdate();
    const { mode, tourGeofence, stopGeofence } = this.mdSettings.getGroup('core.geoFencing');
    const { enableGeofence, transactionMatchMode } = tourGeofence;
    const switches = [mode, enableGeofence, transactionMatchMode, stopGeofence.enableGeofence].join();
    if (switches === this.geoFencingSwitches) return;
    this.geoFencingSwitches = switches;
    this.updateGeoFencing();
  }

  /** Replaces the geofences of the tour by those of the present stops. */
  updateGeoFencing(): void {
    const { geoFenceMonitor } = this;
    if (!geoFenceMonitor.isGeoFencingEnabled()) return;
    const set = this.groupageCache.getData(['pro', 'tra', 'job'], 'tra', { toTime: false });
    const { enabled, ...criterias } = this.mdSettings.getSettings('transactionList.sortCriterias');
    if (enabled) {
      set.sortCriterias = criterias;
      set.sort();
    }
    const mode = geoFenceMonitor.getTransactionMatchMode();
    geoFenceMonitor.prepareUpdate();
    for (const stops of groupings[mode]?.(set) ?? []) this.addGeoFence('tour', stops);
    // The further geofences from the plan of a stop do not depend on its checkpoint. So stops with different
    // checkpoints are combined here.
    for (const stops of groupings[mode === 'checkpoint' ? 'all' : mode]?.(set) ?? [])
      this.addGeoFence('stop', stops);
    geoFenceMonitor.finishUpdate();
  }

  private addGeoFence(type: 'tour' | 'stop', match: TransactionMatch): void {
    // Stops that the vehicle has left need no geofence.
    const stops =
      type === 'tour'
        ? match.filter(({ currentStatus }) => currentStatus.orderState < OrderState.DEPARTED)
        : match;
    const [first] = stops;
    if (!first) return;
    const { target, currentStatus } = first;
    const { geoFence, matchcode } = target.address;
    const { orderState } = currentStatus;
    const taskRefIds = Array.from(stops, ({ taskRefId }) => taskRefId);
    const geoFences = type === 'tour' ? geoFence : target.geoFenceList;
    this.geoFenceMonitor.addGeoFence(type, taskRefIds, stops, geoFences, matchcode, orderState);
  }

  /** Notes the statuses that the driver has entered for stops. */
  updateGeoFencingStates(tasks: Readonly<Record<string, ProcessedTask>>): void {
    for (const [taskRefId, { level, orderState }] of Object.entries(tasks))
      if (level === 'tra') this.geoFenceMonitor.updateGeoFenceState(taskRefId, orderState);
  }

  /**
   * Whether the driver works on one of the stops. This includes work from before a restart that no screen has continued
   * yet.
   */
  checkTransactionsInUse(taskRefIds: readonly string[]): boolean {
    const isOpen = ({ prcRef }: ResumableProcessing) =>
      prcRef.isValid() && taskRefIds.some((id) => prcRef.tasks[id]);
    if (this.openWork.getResumableProcessings().some(isOpen)) return true;
    return this.groupageCache.getSubscribedDataSets().some((set) => {
      const stops = set.processingRef?.isValid() ? set.getIdMap().tra : {};
      return taskRefIds.some((id) => stops[id]);
    });
  }
}
