import { type Observable, observable } from 'knockout';
import { late } from '../model/data/late';
import { toggle } from '../model/data/listMeta';

/**
 * The nodes of the catalogue of checks, as screens show them. Names with a leading dot are the catalogue's own
 * properties of a node.
 */

const flag = late(() => observable(false));
const value = late(() => observable());

/**
 * Display state, made where a page shows it: a catalogue has hundreds of nodes. Observables alone: JSON leaves them out, so
 * that the digest of a list stays the same.
 */
export class Meta {
  @flag readonly checked!: Observable<boolean>;
  @flag readonly active!: Observable<boolean>;
  @late(() => observable(0)) readonly counter!: Observable<number>;
  @flag readonly image!: Observable<boolean>;
  @flag readonly remark!: Observable<boolean>;
  @flag readonly isMandatory!: Observable<boolean>;
  @value readonly damageStatus!: Observable;
  @value readonly damageClassificationFlags!: Observable;
  @flag readonly isFromDamageReport!: Observable<boolean>;
  readonly extended: Observable<boolean>;

  constructor(extended: boolean) {
    this.extended = observable(extended);
  }

  switchExtended(): void {
    toggle(this.extended);
  }

  switchChecked(): void {
    toggle(this.checked);
  }

  switchImage(): void {
    toggle(this.image);
  }

  switchRemark(): void {
    toggle(this.remark);
  }

  switchMandatory(): void {
    toggle(this.isMandatory);
  }

  switchIsFromDamageReport(): void {
    toggle(this.isFromDamageReport);
  }
}

/** What a node of the stored catalogue says of itself; its other members are its children. */
export interface CatalogueProperties {
  '.last'?: boolean;
  '.restriction'?: string;
  '.typeCode'?: string;
  '.info'?: unknown;
  /** A code; of the node "resultStatus" the results that the signer can choose. */
  '.status'?: unknown;
  '.codeElement'?: string;
  '.addInfos'?: string | string[];
  '.flags'?: CatalogueFlags;
}

export interface CatalogueFlags {
  remark?: string;
  image?: string | { acquire?: string; rule?: string };
  docImage?: { acquire?: string; rule?: string };
}

/** A stored node: its properties and its children by name. */
export type CatalogueNode = CatalogueProperties & Record<string, unknown>;

export interface Status extends CatalogueProperties {
  meta?: Meta;
  /** A running check keeps the positions of an item here, in a list of one. */
  addInfos?: (Status | AddInfo)[];
}

/** A list, an area, an item or a position. The entries of the last level are a copy of what is stored. */
export class Status {
  name = '';
  entries: Status[] | CatalogueNode = [];
}

/** A group of the catalogue: "status" with the lists of checks, "addInfos" with positions and dates. */
export class StatusObject {
  name = '';
  entries: Status[] = [];
  meta: Meta;

  constructor(extended: boolean) {
    this.meta = new Meta(extended);
  }
}

/** An item has no further information. */
export class AddInfo {
  entries: CatalogueNode = {};
}
