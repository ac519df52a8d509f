import { observable } from 'knockout';
import { JSONProperty } from '../../core/json';
import { Address } from './address';
import { cloned, copied, copyInto, notCopied } from './copy';
import { GeoPosition } from './geoPosition';
import { Image } from './image';
import { cloneKeyValuePairs, type KeyValuePairs, StoredKeyValuePairs } from './keyValuePairs';
import { observedChange } from './observed';
import { Registration } from './registrationRecord';
import { TrackedObject, TrackedObjectMeta, trackedObjectRules } from './trackedObject';

export { StateSummary as StateSummaryListElement } from './trackedObject';

export class LoadingUnitOwner {
  @JSONProperty(Address) addr: Address | null = null;
  branch = '';
}

/** A swap body, trailer or other container. */
export class LoadingUnit extends TrackedObject {
  /** The unit's number. */
  equipmentId = '';
  symbolicName = '';
  licenseNumber = '';
  externalNo = '';
  @JSONProperty(LoadingUnitOwner) owner: LoadingUnitOwner | null = null;
  /** Id of the address where the unit stands. */
  addrId = '';
  @JSONProperty(Address) addr: Address | null = null;
  truckType = '';
  swapBodyPosition = '';
  @observedChange locationName = '';
  @observedChange ownerName = '';
  remark = '';
  parkingPosition = '';
  fillingLevel = '';
  subType = '';
  infoText = '';
  sealList: { id: string; status: string }[] = [];
  equipmentList: { no: string; quantity: number; status: string; type: string }[] = [];
  @JSONProperty(StoredKeyValuePairs) @observedChange addInfoKeyValuePairs: KeyValuePairs = {};
  /** Whether the back-end has to reset the key-value pairs. */
  @observedChange resetKeyValuePairs = false;
  taskIdsPro: string[] = [];
  taskIdsJob: string[] = [];
  @observedChange action: unknown = undefined;
  @JSONProperty([Image]) images: Image[] = [];
  @JSONProperty(GeoPosition) geoPos = new GeoPosition();
  @JSONProperty(Registration) origin = new Registration();
  /** Display state; missing while no screen shows the unit. */
  meta?: LoadingUnitMeta;

  /** Copies everything except `deleted`. If the other unit has no owner, this unit keeps its owner. */
  copyFrom(other: LoadingUnit): void {
    copyInto<LoadingUnit, keyof LoadingUnit>(this, other, {
      ...trackedObjectRules,
      owner: notCopied,
      addr: cloned,
      sealList: copied,
      equipmentList: copied,
      addInfoKeyValuePairs: cloneKeyValuePairs,
      taskIdsPro: copied,
      taskIdsJob: copied,
      images: cloned,
      geoPos: cloned,
      origin: cloned,
    });
    if (other.owner) this.owner = { ...other.owner, addr: cloned(other.owner.addr) };
  }

  clone(): LoadingUnit {
    const copy = new LoadingUnit();
    copy.copyFrom(this);
    return copy;
  }
}

/**
 * Display state of a unit. If the driver edits the unit during an update, the driver's values are kept instead of the
 * back-end's.
 */
export class LoadingUnitMeta extends TrackedObjectMeta {
  updateInProgress = observable(false);
  wasInProgressDuringUpdate = observable(false);

  override switchInProgress(): void {
    super.switchInProgress();
    if (this.updateInProgress() && this.inProgress()) this.wasInProgressDuringUpdate(true);
  }

  setUpdateInProgress(inProgress: boolean): void {
    if (inProgress && this.updateInProgress()) return;
    this.updateInProgress(inProgress);
    if (inProgress) this.wasInProgressDuringUpdate(this.inProgress());
  }
}
