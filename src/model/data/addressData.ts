import { defineProperty } from '../../core/defineProps';
import { cloned, copyOf, deepCopied } from './copy';
import { PostalAddress } from './postalAddress';

/** An entry of the address master data. */
export class AddressData extends PostalAddress {
  @defineProperty('Str') addrId!: string;
  @defineProperty('Str') addrType!: string;
  @defineProperty('Str') orderCode!: string;
  @defineProperty('Float') latitude!: number;
  @defineProperty('Float') longitude!: number;
  /** Whether deliveries need a lift. */
  @defineProperty('Bool') liftRequired!: boolean;
  @defineProperty('Bool') enablePackingAccount!: boolean;
  @defineProperty('Str') branch!: string;
  @defineProperty('Str') remark1!: string;
  addressGroups: { id: string | null; name: string; label: string }[] = [];

  clone(): this {
    return copyOf(this, { addressGroups: deepCopied, geoFence: cloned });
  }
}
