import { type ChangeMap, findChanges } from '../../core/changes';
import { defineProperty, getProperties } from '../../core/defineProps';
import { JSONProperty } from '../../core/json';
import type { AddressData } from './addressData';
import { cloned, copyOf } from './copy';
import type { Customer } from './customer';
import { GeoPosition } from './geoPosition';
import { PostalAddress } from './postalAddress';

/** An address of a task: a stop, an addressee, a haulier and so on. */
export class Address extends PostalAddress {
  /** Whether the address comes from the back-end or the database. An empty new one is not valid. */
  valid = false;
  dbId = 0;
  @defineProperty('Str') id!: string;
  @defineProperty('Str') domicile!: string;
  @defineProperty('Str') district!: string;
  @defineProperty('Str') province!: string;
  @defineProperty('Str') infoText!: string;
  @defineProperty('Str') mobileNo!: string;
  @defineProperty('Float') latitude!: number;
  @defineProperty('Float') longitude!: number;
  @defineProperty('Str') matchcode!: string;
  @defineProperty('Str') type!: string;
  /** Master data of the address, added by `AddressMasterData`. Copies of the address share it. */
  masterData: { customer?: Customer; address?: AddressData; kessanPrincipal?: unknown } | null = null;
  /** The position from which the address was made. Other addresses have none. */
  @JSONProperty(GeoPosition) geoPosition?: GeoPosition;

  equals(other: Address): boolean {
    return this.id === other.id;
  }

  /**
   * Returns the differences to another address. Row id, master data and validity are ignored, because only the device
   * sets them.
   */
  changesTo(other: Address, prefix = ''): ChangeMap {
    const properties = getProperties(Address).map(({ name }) => name as keyof Address);
    return findChanges<Address>(this, other, [...properties, 'geoFence', 'geoPosition'], prefix);
  }

  clone(): this {
    const copy = copyOf(this, { geoFence: cloned });
    if (this.geoPosition) copy.geoPosition = this.geoPosition.clone();
    return copy;
  }
}
