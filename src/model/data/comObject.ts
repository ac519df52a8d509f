const DATA_FIELDS = [
  'branch',
  'deviceId',
  'driverNo',
  'subcontractor',
  'tourNo',
  'vehicleNo',
  'hubId',
  'label',
  'storagePoint',
  'storagePointType',
  'storageArea',
  'storageAreaType',
  'inventoryHubAddressId',
  'orderPlanningSystem',
  'department',
] as const;
type DataField = (typeof DATA_FIELDS)[number];

/**
 * The parts of `comId` in their order. A storage part is only used if its type field has the given type, such as
 * "GATE".
 */
const KEY_PARTS: [prefix: string, field: DataField, typeField?: DataField, type?: string][] = [
  ['B', 'branch'],
  ['D', 'deviceId'],
  ['DR', 'driverNo'],
  ['H', 'subcontractor'],
  ['T', 'tourNo'],
  ['V', 'vehicleNo'],
  ['SAH#', 'storageArea', 'storageAreaType', 'HALL'],
  ['SAP#', 'storageArea', 'storageAreaType', 'PARKING_LOT'],
  ['SPG#', 'storagePoint', 'storagePointType', 'GATE'],
  ['SPP#', 'storagePoint', 'storagePointType', 'PITCH'],
  ['SPS#', 'storagePoint', 'storagePointType', 'STORAGE_LOCATION'],
  ['IH#', 'inventoryHubAddressId'],
  ['DPT', 'department'],
];

export interface ComObject extends Partial<Record<DataField, string>> {}

/** The addressee of data: the unit of the back-end's organisation to which tasks, statuses and messages belong. */
export class ComObject {
  /** Identifies the addressee: its parts joined, as in "B12_T4711". */
  comId = '';
  /** Whether at least one part of `comId` is given, and no given part is empty. */
  valid = false;
  active = false;

  constructor(source?: object | null) {
    if (source) this.fromPlainObject(source);
  }

  /** Replaces the content. Fields that `source` lacks are deleted, and empty values become an empty text. */
  fromPlainObject(source: object | null | undefined): this {
    for (const name of Object.keys(this)) {
      if (name !== 'comId' && name !== 'active' && name !== 'valid') delete this[name as DataField];
    }
    const given = (source ?? {}) as Partial<Record<DataField | 'active', unknown>>;
    if (given.active !== undefined) this.active = Boolean(given.active);
    for (const field of DATA_FIELDS) {
      if (given[field] !== undefined) this[field] = given[field] ? String(given[field]) : '';
    }
    this.buildKey();
    return this;
  }

  fromJSON(_key: string, source: object): void {
    this.fromPlainObject(source);
  }

  /** Compares the data of two addressees, without `active`. All invalid addressees are equal. */
  isEqual(other: ComObject | object | null | undefined): boolean {
    const compared = other instanceof ComObject ? other : new ComObject(other);
    if (!this.valid && !compared.valid) return true;
    return DATA_FIELDS.every((field) => this[field] === compared[field]);
  }

  clone(): ComObject {
    const copy = new ComObject(this);
    copy.comId = this.comId;
    copy.valid = this.valid;
    return copy;
  }

  private buildKey(): void {
    const given = KEY_PARTS.filter(
      ([, field, typeField, type]) => this[field] !== undefined && (!typeField || this[typeField] === type),
    );
    const filled = given.filter(([, field]) => this[field]);
    this.comId = filled.map(([prefix, field]) => prefix + this[field]).join('_');
    this.valid = filled.length > 0 && filled.length === given.length;
  }
}
