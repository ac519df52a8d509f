import { observable, observableArray } from 'knockout';
import { applyMixin } from '../core/applyMixin';
import type { DateTime } from '../core/date';
import { Container, Inject } from '../core/dependencyInjection';
import { ignoreError } from '../core/ignoreError';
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
import { saving } from './loadingUnit/loadingUnitSaving';
import { selection } from './loadingUnit/loadingUnitSelection';
import type { LoadingUnitSettings } from './loadingUnit/loadingUnitSettings';
import { lookups } from './loadingUnit/lookups';
import { updates } from './loadingUnit/updates';
import type { RegistrationFields } from './registration/fields';
import { times } from './tracked/times';

const operations = { ...display, ...input, ...lookups, ...saving, ...selection, ...times, ...updates };
type Operations = typeof operations;

/** The members of the module's view model that loading units use. */
export interface LoadingUnitParent {
  readonly registration: RegistrationFields;
  currentDateTime(): DateTime;
  checkScannerInput(input: string, dataType: string): CheckResult;
  checkKeyboardInput(input: string, dataType: string): CheckResult;
}

export interface LoadingUnitVm extends Operations {}

/**
 * Swap bodies, semi-trailers and containers at one checkpoint, with their places and statuses. Pages and settings use
 * its members by name. Each file in `loadingUnit/` adds the members for one concern.
 */
export class LoadingUnitVm {
  @Inject(() => MdSettings) readonly mdSettings!: MdSettings;
  @Inject(() => Reporting) readonly reporting!: Reporting;
  @Inject(() => GeoModule) readonly geoModule!: GeoModule;
  @Inject(() => Model) readonly model!: Model;
  @Inject(() => MdLoadingUnit) readonly mdLoadingUnit!: MdLoadingUnit;

  checkpoint = 'NEUTRAL';
  settingPath = 'loadingUnitProcess';
  /** The settings for the checkpoint. They are empty until a path is set or the settings change. */
  checkpointSettings: LoadingUnitSettings = {};
  /**
   * The id of the address where the units are. Without an address, it is "0", and the units of all addresses are shown.
   */
  parentAddressId = '0';
  fullAddress?: Address;
  /** The field that a scan fills: "loadingUnitId", "parkingPosition" or "auto". */
  readonly preferredScanField = observable('auto');

  readonly data = observable(new LoadingUnitSet());
  /** The filter with which the stored units were read. */
  _filter?: Parameters<Model['getLoadingUnitData']>;
  /** The status history of the last days. */
  readonly localData = observableArray<LoadingUnit>();
  readonly activeData = observable<LoadingUnit | undefined>();
  readonly activeMasterStatus = observable<Partial<EquipmentStatus>>({});
  readonly loadingUnitType = observable('truck');
  /** Photos of the unit that is being edited. */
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

applyMixin(LoadingUnitVm.prototype, operations);
