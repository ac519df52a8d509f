import { textOfEntry } from './masterTexts';

const textOf = (group: string, id: string, ownText: string): string =>
  textOfEntry(`loadingUnit.masterTranslation.${group}`, id, ownText);

/** A state that loading units can be in. */
export class EquipmentStatus {
  code = '';
  orderState = 0;
  flags: Record<string, unknown> = {};
  checkpoint = 'NEUTRAL';
  state?: unknown;
  name?: string;

  toString(): string {
    return textOf('status', this.code, this.code);
  }
}

/** A place on the vehicle where a loading unit can stand. */
export class EquipmentPosition {
  constructor(
    readonly id = '',
    readonly name = '',
  ) {}

  toString(): string {
    return textOf('position', this.id, this.name);
  }
}

export class EquipmentAddInfo {
  constructor(
    readonly id = '',
    readonly text = '',
  ) {}

  toString(): string {
    return textOf('addInfo', this.id, this.text);
  }
}

/** An action on a loading unit, such as washing it. */
export class EquipmentAction {
  constructor(
    readonly id = '',
    readonly name = '',
  ) {}

  toString(): string {
    return textOf('action', this.id, this.name);
  }
}

/** A kind of loading unit. */
export class EquipmentTypes {
  id = '';
  icon = '';
  /** The checkpoints that use this kind. If the list is empty, all checkpoints use it. */
  checkpoints: string[] = [];
  positions: EquipmentPosition[] = [];
  addInfos: EquipmentAddInfo[] = [];

  /** Returns a copy of the object, but not of its lists. */
  clone(): EquipmentTypes {
    return Object.assign(new EquipmentTypes(), this);
  }

  getPositionById(id: string): EquipmentPosition | null {
    return this.positions.find((position) => position.id === id) ?? null;
  }

  getAddInfoById(id: string): EquipmentAddInfo | null {
    return this.addInfos.find((info) => info.id === id) ?? null;
  }

  toString(): string {
    return textOf('truckType', this.id, this.id);
  }
}
