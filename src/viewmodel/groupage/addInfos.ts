import { moment } from '../../core/date';
import { isTruthy, keep } from '../../core/fields';
import { readMeter } from '../../core/numbers';
import { AddInfo } from '../../model/data/addInfo';
import type { GeoPosition } from '../../model/data/geoPosition';
import type { GroupageSet } from '../../model/data/groupage/groupageSet';
import type { Task } from '../../model/data/groupage/taskTypes';
import { cloneKeyValuePairs, type KeyValuePairs } from '../../model/data/keyValuePairs';
import type { GroupageVm } from '../groupageVm';
import { collectSignatures, type Signature, type Signatures } from './signers';

type Section = 'keyValuePairs' | 'taskKeyValuePairs';

const DEMANDS = ['mandatory', 'optional', 'call'];

/**
 * Returns the details of the signer that a status demands: all of them, none, or only name, type and identification
 * document.
 */
function signatureFor({ target, currentStatus }: Task, { signer, hasData }: Signatures): Signature {
  if (!hasData) return {};
  const { flags } = currentStatus.master;
  if (DEMANDS.includes(flags?.signature)) return signer;
  const isWithoutSignature = !flags?.signature || flags.signature === 'no';
  const isNameWanted = DEMANDS.includes(flags?.signer) && isWithoutSignature;
  if (!signer.signerName || !(isNameWanted || target.hasFlag('SIGN_ON_SHIPPING_NOTE'))) return {};
  const { signerName, signerType, signerLegitimationNo } = signer;
  return keep(isTruthy, { signerName, signerType, signerLegitimationNo });
}

const SIGNATURE_FIELDS = [
  'signerType',
  'signerName',
  'signatureData',
  'signerLegitimationNo',
  'signerAuthorizationCode',
] as const;

/**
 * Lets statuses with the same signer share one record of additional information. If the settings have added data to a
 * status, it gets a record of its own.
 */
class SharedAddInfos {
  private readonly byAnonymous = new Map<unknown, AddInfo[]>();

  constructor(private readonly generateId: () => string) {}

  share(addInfo: AddInfo): AddInfo {
    const known = this.byAnonymous.get(addInfo.anonymous) ?? [];
    const same = known.find((other) => SIGNATURE_FIELDS.every((name) => other[name] === addInfo[name]));
    if (same) return same;
    addInfo.refId = this.generateId();
    this.byAnonymous.set(addInfo.anonymous, [...known, addInfo]);
    return addInfo;
  }
}

/** The information to add, and the tasks that get it. */
interface AddInfoOptions {
  withSigner?: boolean;
  withCoSigners?: boolean;
  withPackingSigner?: boolean;
  withPosition?: boolean;
  withMileage?: boolean;
  withGpsTrackDistance?: boolean;
  withFuelConsumption?: boolean;
  withGasConsumption?: boolean;
  withFuelLevel?: boolean;
  /** Values that the driver has entered, which replace measured ones. */
  overrides?: { mileage?: number | string | null; geoPos?: GeoPosition | null } | null;
  /** Sets the time of these statuses to now. */
  isTimed?: boolean;
  /** The data with the tasks. By default, this is the data of the module. */
  set?: GroupageSet | null;
  /** The tasks that get the information. By default, these are all tasks of the level. */
  tasks?: readonly Task[] | null;
}

/** Additional information of statuses: who signed, the position, and the mileage and consumption of the vehicle. */
export const addInfos = {
  /** Does the same as `_appendAddInfo`, for other apps of the family, which pass the options in this order. */
  appendAddInfoToStatus(
    level: string,
    isTimed?: boolean,
    withSigner?: boolean,
    withPosition?: boolean,
    withMileage?: boolean,
    withFuelConsumption?: boolean,
    withGasConsumption?: boolean,
    withFuelLevel?: boolean,
    withCoSigners?: boolean,
    set?: GroupageSet | null,
    withPackingSigner?: boolean,
    overrides?: AddInfoOptions['overrides'],
    tasks?: readonly Task[] | null,
    withGpsTrackDistance?: boolean,
  ): boolean {
    const signers = { withSigner, withCoSigners, withPackingSigner };
    const distances = { withPosition, withMileage, withGpsTrackDistance, overrides };
    const consumption = { withFuelConsumption, withGasConsumption, withFuelLevel };
    return this._appendAddInfo(level, { ...signers, ...distances, ...consumption, isTimed, set, tasks });
  },

  /** Adds information to the current statuses of a level. Returns whether the last task has got any. */
  _appendAddInfo(level: string, options: AddInfoOptions): boolean {
    const { overrides } = options;
    const { baseVm, truckInfoModule } = this;
    const position = this.geoModule.currentPosition(false, true);
    const entered = readMeter(overrides?.mileage);
    const mileage = Number.isNaN(entered)
      ? truckInfoModule.currentMileage() || baseVm.getPositionDistance()
      : entered;
    const signatures = collectSignatures(options.withSigner ? this.signerList : []);
    const common = keep(isTruthy, {
      geoPos: options.withPosition && position && (overrides?.geoPos ?? position),
      mileage: options.withMileage && mileage,
      gpsTrackDistance: options.withGpsTrackDistance && baseVm.getGpsTrackDistance(),
      fuelConsumption: options.withFuelConsumption && truckInfoModule.currentFuelConsumption(),
      gasConsumption: options.withGasConsumption && truckInfoModule.currentGasConsumption(),
      fuelLevel: options.withFuelLevel && truckInfoModule.currentFuelLevel(),
      coSignerList: options.withCoSigners && signatures.coSigners.length > 0 && signatures.coSigners,
      signerOfPackingExchange: options.withPackingSigner && signatures.ofPacking,
    });

    const shared = new SharedAddInfos(() => this.model.generateUniqueId());
    let isLastServed = false;
    for (const task of options.tasks ?? Array.from((options.set ?? this.data()).getDataForLevel(level))) {
      isLastServed = false;
      const { currentStatus } = task;
      if (currentStatus.hasGroupFlag('INTERNAL')) continue;
      const anonymous = this.buildAnonymousNodeForItem(task, 'statusAddInfo');
      const isFree = !!anonymous && Object.keys(anonymous).length > 0;
      const fields = { ...common, ...signatureFor(task, signatures), ...(isFree && { anonymous }) };
      if (Object.keys(fields).length === 0) continue;
      currentStatus.addInfo = shared.share(Object.assign(new AddInfo(), fields));
      if (options.isTimed) currentStatus.datetime = moment();
      task.changed = true;
      isLastServed = true;
    }
    return isLastServed;
  },

  addKeyValuePairs(level: string, section: Section, pairs: KeyValuePairs): true {
    for (const task of this.data().getDataForLevel(level)) this.addKeyValuePairsForItem(task, section, pairs);
    return true;
  },

  addKeyValuePairsForItem(task: Task | null | undefined, section: Section, pairs: KeyValuePairs): true {
    if (!task) return true;
    Object.assign(task.currentStatus[section], cloneKeyValuePairs(pairs));
    task.changed = true;
    return true;
  },

  addCallData(level: string, callData: object): true {
    for (const task of this.data().getDataForLevel(level)) {
      Object.assign(task.currentStatus, { callData });
      task.changed = true;
    }
    return true;
  },

  checkArrivalTimeMandatoryByFlagList(): boolean {
    return this.data()
      .job()
      .some(({ target }) => target.hasFlag('ARRIVAL_TIME_CHECK'));
  },
} satisfies ThisType<GroupageVm>;
