import { observable, observableArray } from 'knockout';
import { Container } from '../../../core/dependencyInjection';
import type { Status, StatusObject } from '../../../masterData/checkCatalogue';
import { TruckInfoModule } from '../../../model/box/truckInfoModule';
import type { Address } from '../../../model/data/address';
import type { CheckListResult } from '../../../model/data/checkListResult';
import { Registration as RegistrationRecord } from '../../../model/data/registrationRecord';
import type { VehicleCheckResult } from '../../../model/data/vehicleCheckResult';
import type { VehicleCheckStatus } from '../../../model/data/vehicleCheckStatus';
import { Model } from '../../../model/model';
import { GeoModule } from '../../../model/positions/geoModule';
import { Registration } from '../../../model/registration/registration';
import { vehicleCheck } from '../../../settings/vehicleCheck';
import type { CheckParent, CheckSettings } from '../../check/checkParent';
import { entriesOf, itemsOf, positionsOf } from '../../check/checkTree';
import { VehicleCheckVm } from '../../vehicleCheckVm';
import type { DamageReport } from '../damageReport';

const doNothing = async (_value?: unknown): Promise<void> => undefined;

/** Creates a model that stores texts and knows no vehicle. */
function makeModel() {
  const stored: Record<string, string> = {};
  let ids = 0;
  return {
    stored,
    async loadPersistantData(name: string): Promise<string | undefined> {
      return stored[name];
    },
    async savePersistantData(name: string, text: string): Promise<void> {
      stored[name] = text;
    },
    async deletePersistantData(name: string): Promise<void> {
      delete stored[name];
    },
    async loadPersistantGroup(group: string): Promise<Map<string, string>> {
      return new Map(Object.entries(stored).filter(([name]) => name.startsWith(group)));
    },
    async savePersistantGroup(group: string, texts: ReadonlyMap<string, string | undefined>): Promise<void> {
      for (const name of Object.keys(stored))
        if (name.startsWith(group) && !texts.has(name)) delete stored[name];
      for (const [name, text] of texts) if (text !== undefined) stored[name] = text;
    },
    generateUniqueId: () => `id${ids++}`,
    async sendVehicleCheckResult(
      _check: VehicleCheckResult,
      _contacts?: Address[],
      _toggles?: unknown,
      _couples?: unknown,
      draft?: [group: string, rest: ReadonlyMap<string, string | undefined>],
    ): Promise<void> {
      if (draft) await this.savePersistantGroup(...draft);
    },
    async sendItemCheckResult(_check: CheckListResult): Promise<void> {},
    getVehicleCheckDamageReport: async (): Promise<DamageReport> => ({}),
    requestCurrentVehicleInfos: async () => null,
    setVehicleCheckDone: doNothing,
    startVehicleCheckTimer: () => false,
    checkAndSetVehicleCheckDone: () => ({ done: false, diff: 0 }),
    setLastOriginFromVehicleCheck: () => undefined,
    setLastVehicleCheckTimeFromServer: () => undefined,
    setLastVehicleCheckDoneFromServer: () => true,
  };
}

/** Creates the module to which a check belongs, and the services of the device. */
export function openCheckModule(settings: Partial<CheckSettings> = {}) {
  const model = makeModel();
  const record = new RegistrationRecord();
  const truckInfo = {
    currentMileage: (): number | null => null,
    currentFuelConsumption: () => null,
    currentGasConsumption: () => null,
  };
  Container.provide(Model, () => model as unknown as Model);
  Container.provide(TruckInfoModule, () => truckInfo as unknown as TruckInfoModule);
  Container.provide(GeoModule, () => ({ currentPosition: () => null }) as unknown as GeoModule);
  Container.provide(
    Registration,
    () =>
      ({
        getRegistration: () => record,
        getVehicle: () => record.vehicle,
        getVehicleNo: () => record.vehicle.vehicleNo,
        getTrailer: () => record.trailer,
        getTrailerNo: () => record.trailer.vehicleNo,
        keepsVehicle: () => false,
      }) as unknown as Registration,
  );

  const registration = {
    driverName: observable('Dana Driver'),
    coDriverName: observable(''),
    vehicleNo: observable(''),
    vehicleRegNo: observable(''),
    trailerNo: observable(''),
    trailerRegNo: observable(''),
    registeredTrailerRegNo: observable(''),
    searchTextTrailer: observable<string | undefined>(),
    selectedVehicle: observable(),
    selectedTrailer: observable(),
    trailerList: observableArray(),
    dropOffers: () => undefined,
    setTrailer: doNothing,
    saveVehicleRegNo: doNothing,
    saveTrailerRegNo: doNothing,
    unregisterUser: doNothing,
  };
  const parent = {
    settings: () => ({ ...vehicleCheck, ...settings }),
    registration,
    image: {
      getImagesFromVehicleCheck: () => undefined,
      saveImagesToVehicleCheck: (_status: VehicleCheckStatus): void => undefined,
    },
    saveInitialPositionDistance: (_distance: number): void => undefined,
  } satisfies CheckParent;

  return { model, record, truckInfo, parent, registration };
}

/** Starts a check in a module of its own. The catalogue must be initialized before. */
export function startCheck(settings: Partial<CheckSettings> = {}) {
  const module = openCheckModule(settings);
  const check = new VehicleCheckVm(module.parent);
  check.listTypes = { truck: 'truck', trailer: 'trailer' };
  check.defaultListTypes = { truck: 'truck', trailer: 'trailer', loadingUnit: 'loadingUnit' };
  check.vehicleTypeList(['truck']);
  return { check, ...module };
}

/** Returns the nodes on a path such as "truck/tyres/airPressure/frontLeft". The path can end earlier. */
export function nodesAt(check: { readonly status: StatusObject[] }, path: string) {
  const [listName, areaName, itemName, positionName] = path.split('/');
  const find = (nodes: Status[], name: string): Status => nodes.find((node) => node.name === name)!;
  const list = find(check.status[0].entries, listName);
  const area = find(entriesOf(list), areaName);
  const item = find(itemsOf(area), itemName);
  return { area, item, position: item && find(positionsOf(item), positionName) };
}

/** Opens the area and selects the item, as the pages do before the workflow gets the touched entry. */
export function touch(check: VehicleCheckVm, path: string): Status {
  const { area, item, position } = nodesAt(check, path);
  check.vehicleType(path.split('/')[0]);
  if (check.activeData() !== area) check.setActiveEntry(area);
  check.setParentData(item);
  return position ?? item;
}

/** Taps an item or a position of the check list. */
export function tap(check: VehicleCheckVm, path: string): unknown {
  const entry = touch(check, path);
  return path.split('/').length > 3 ? check.switchReasonCode(entry, null) : check.switchStatus(entry);
}

/** Returns the marks that a page shows at an entry. */
export function shownAt(check: { readonly status: StatusObject[] }, path: string) {
  const { area, item, position } = nodesAt(check, path);
  const { checked, counter, damageStatus, remark, image } = (position ?? item ?? area).meta!;
  return [checked() && 'checked', counter(), damageStatus(), remark() && 'remark', image() && 'image'].filter(
    Boolean,
  );
}

export const statusesOf = (check: VehicleCheckVm, vehicleType = 'truck'): VehicleCheckStatus[] =>
  check.data().getVehicleType(vehicleType)?.status() ?? [];

/** Returns the statuses as texts, such as "TAP:FL ADDED" for low pressure at the front left. */
export const summaryOf = (check: VehicleCheckVm, vehicleType?: string): string[] =>
  statusesOf(check, vehicleType).map(({ value, reasonCode: [reason], damageStatus }) =>
    [value, reason && `:${reason.code}`, ' ', (reason?.damageStatus ?? damageStatus)() ?? '']
      .filter(Boolean)
      .join('')
      .trim(),
  );
