import { observable, observableArray } from 'knockout';
import type { DateTime } from '../core/date';
import { Container, Inject } from '../core/dependencyInjection';
import { ignoreError } from '../core/ignoreError';
import { joinMembers } from '../core/joinMembers';
import { Reporting } from '../device/reporting';
import type { EquipmentAction, EquipmentStatus, EquipmentTypes } from '../masterData/equipment';
import type { CheckResult } from '../masterData/inputProcessor';
import { MdLoadingUnit } from '../masterData/mdLoadingUnit';
import { MdSettings } from '../masterData/mdSettings';
import type { Address } from '../model/data/address';
import type { Image } from '../model/data/image';
import type { LoadingUnit } from '../model/data/loadingUnit';
import { LoadingUnitSet } from '../model/data/loadingUnitSet';
import { Model } from '../model/model';
import { GeoModule } from '../model/positions/geoModule';
import { display } from './loadingUnit/display';
import { input } from './loadingUnit/input';
import { lookups } from './loadingUnit/lookups';
import { saving } from './loadingUnit/saving';
import { selection } from './loadingUnit/selection';
import type { LoadingUnitSettings } from './loadingUnit/settings';
import { updates } from './loadingUnit/updates';
import type { Mirror } from './registration/mirror';
import { times } from './tracked/times';

const operations = { ...display, ...input, ...lookups, ...saving, ...selection, ...times, ...updates };
type Operations = typeof operations;

/** What loading units use of the module that they belong to. */
export interface LoadingUnitParent {
  readonly registration: Mirror;
  currentDateTime(): DateTime;
  checkScannerInput(input: string, dataType: string): CheckResult;
  checkKeyboardInput(input: string, dataType: string): CheckResult;
}

export interface LoadingUnitVm extends Operations {}

/**
 * Swap bodies, semi-trailers and containers at one checkpoint: where they stand, and in which state. Pages and settings
 * name its members. Each file in `loadingUnit/` holds one concern.
 */
export class LoadingUnitVm {
  @Inject(() => MdSettings) readonly mdSettings!: MdSettings;
  @Inject(() => Reporting) readonly reporting!: Reporting;
  @Inject(() => GeoModule) readonly geoModule!: GeoModule;
  @Inject(() => Model) readonly model!: Model;
  @Inject(() => MdLoadingUnit) readonly mdLoadingUnit!: MdLoadingUnit;

  checkpoint = 'NEUTRAL';
  settingPath = 'loadingUnitProcess';
  /** Empty until the settings change or a path is set. */
  checkpointSettings: LoadingUnitSettings = {};
  /** "0": no address. */
  parentAddressId = '0';
  fullAddress?: Address;
  /** What a scan fills: "loadingUnitId", "parkingPosition", or "auto". */
  readonly preferredScanField = observable('auto');

  readonly data = observable(new LoadingUnitSet());
  /** Which units were read for it. */
  _filter?: Parameters<Model['getLoadingUnitData']>;
  /** What happened in the last days. */
  readonly localData = observableArray<LoadingUnit>();
  readonly activeData = observable<LoadingUnit | undefined>();
  readonly activeMasterStatus = observable<Partial<EquipmentStatus>>({});
  readonly loadingUnitType = observable('truck');
  /** Of the unit that is being edited. */
  readonly images = observableArray<Image>();
  readonly equipmentTypes = observableArray<EquipmentTypes>();
  readonly equipmentActions = observableArray<EquipmentAction>();

  constructor(readonly baseVm: LoadingUnitParent) {
    Container.fillInjectionsOf(this);
    this.mdSettings.addListener(this._onSettingsChanged, this);
    this.model.practiceEndedEvent.add(this._onPracticeEnded, this);
  }

  destroy(): void {
    this.mdSettings.removeListener(this._onSettingsChanged, this);
    this.model.practiceEndedEvent.remove(this._onPracticeEnded, this);
  }

  _onPracticeEnded(): void {
    this._showReal().catch(ignoreError);
  }

  _onSettingsChanged(): void {
    this.checkpointSettings = this.mdSettings.getSettings<LoadingUnitSettings>(this.settingPath) ?? {};
  }
}

joinMembers(LoadingUnitVm.prototype, operations);
