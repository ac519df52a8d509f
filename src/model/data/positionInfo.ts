/*
 * Describes goods by their sizes, weights, counts and texts, together with dangerous goods and
 * free key-value pairs. The single values are declared with a value type through defineProperty.
 * The list and the pairs instead have JSON rules, and each of them also has its rule in clone.
 */
import { defineProperty } from '../../core/defineProps';
import { JSONProperty } from '../../core/json';
import { cloned, copyOf } from './copy';
import { DangerousGoods } from './dangerousGoods';
import { cloneKeyValuePairs, type KeyValuePairs, StoredKeyValuePairs } from './keyValuePairs';
import { TypedRecord } from './typedRecord';

/** One line item of a consignment. */
export class PositionInfo extends TypedRecord {
  @defineProperty('Str') id!: string;
  @defineProperty('Float') length!: number;
  @defineProperty('Float') width!: number;
  @defineProperty('Float') height!: number;
  @defineProperty('Float') weight!: number;
  @defineProperty('Float') cargoWeight!: number;
  @defineProperty('Float') volume!: number;
  @defineProperty('Float') storingPosition!: number;
  @defineProperty('Float') loadingMeter!: number;
  @defineProperty('Int') numberOfPackaging!: number;
  @defineProperty('Int') numberOfTransportUnits!: number;
  /** The marks and numbers on the goods. */
  @defineProperty('Str') signum!: string;
  @defineProperty('Str') content!: string;
  @defineProperty('Str') packagingType!: string;
  @defineProperty('Str') transportUnitType!: string;
  @defineProperty('Str') infoText!: string;
  @JSONProperty([DangerousGoods]) dangerousGoodsList: DangerousGoods[] = [];
  status: unknown = null;
  @JSONProperty(StoredKeyValuePairs) keyValuePairs: KeyValuePairs = {};

  // biome-ignore lint/suspicious/noExplicitAny: settings read values of every type by this name
  getKeyValuePairByKey(key: string): any {
    // Gives undefined when the pairs are missing, when the key is unknown and when the pair stored
    // under it is null, so callers need not tell these cases apart.
    return this.keyValuePairs?.[key]?.value;
  }

  clone(): this {
    // A new member that holds records or lists needs its rule here, as these two have.
    return copyOf(this, { dangerousGoodsList: cloned, keyValuePairs: cloneKeyValuePairs });
  }
}
