/*
 * Defines a customer record that extends a postal address with an id, delivery details and a list
 * of tours.
 */
import { defineProperty } from '../../core/defineProps';
import { cloned, copyOf, deepCopied } from './copy';
import { PostalAddress } from './postalAddress';

export interface TourMasterData {
  no: string;
  label: string;
  type: string;
  signatureType: string;
  stopType: number;
  boxAvailable: boolean;
  loadingWithoutCheck: boolean;
}

/** An entry of the customer master data. */
export class Customer extends PostalAddress {
  @defineProperty('Str') id!: string;
  /** Whether deliveries need a lift. */
  @defineProperty('Bool') liftRequired!: boolean;
  @defineProperty('Str') branch!: string;
  tourMasterData: TourMasterData[] = [];

  clone(): this {
    // The tours are plain objects without a `clone` method, so `cloned` would share them between
    // both customers.
    return copyOf(this, { tourMasterData: deepCopied, geoFence: cloned });
  }
}
