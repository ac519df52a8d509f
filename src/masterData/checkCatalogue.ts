import { type Observable, observable } from 'knockout';
import { lazy } from '../model/data/lazy';
import { toggle } from '../model/data/listMeta';

/**
 * The nodes of the check catalogue, as screens show them. Members whose names begin with a dot are properties of a
 * node.
 */

const flag = lazy(() => observable(false));
const value = lazy(() => observable());

/**
 * The display state of a node. It may only contain observables: JSON leaves them out, so that the digest of a list
 * stays the same. They are created when a page first reads them, because a catalogue has hundreds of nodes.
 */
export class Meta {
  @flag readonly checked!: Observable<boolean>;
  @flag readonly active!: Observable<boolean>;
  @lazy(() => observable(0)) readonly counter!: Observable<number>;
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

/** The properties of a stored node. All other members of the node are its children. */
export interface CatalogueProperties {
  '.last'?: boolean;
  '.restriction'?: string;
  '.typeCode'?: string;
  '.info'?: unknown;
  /** A code. In the node "resultStatus", a list of the results that the signer can choose. */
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
  /**
   * The positions or dates to choose from for a defect of this item: a list with one element, which has them as
   * `entries`. Set during a check.
   */
  addInfos?: (Status | AddInfo)[];
}

/**
 * A node: a list, an area, an item or a position. On the last level, `entries` is not a list of nodes, but a copy of
 * the stored node.
 */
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

/** Used for an item that has no positions or dates. */
export class AddInfo {
  entries: CatalogueNode = {};
}
