/*
 * Declares the name, street, contact and geofence members that several address classes inherit. It
 * is abstract, so only its subclasses can be instantiated.
 */
import { defineProperty } from '../../core/defineProps';
import { JSONProperty } from '../../core/json';
import { GeoFence } from './geoFence';
import { TypedRecord } from './typedRecord';

/** Fields that the addresses of tasks and those of the master data have in common. */
export abstract class PostalAddress extends TypedRecord {
  @defineProperty('Str') name1!: string;
  @defineProperty('Str') name2!: string;
  @defineProperty('Str') name3!: string;
  @defineProperty('Str') street!: string;
  @defineProperty('Str') streetNumber!: string;
  @defineProperty('Str') city!: string;
  @defineProperty('Str') postcode!: string;
  @defineProperty('Str') country!: string;
  @defineProperty('Str') phoneNo!: string;
  @defineProperty('Str') faxNo!: string;
  @defineProperty('Str') email!: string;
  @defineProperty('Str') contactName!: string;
  /**
   * Null while the address has no geofence. The JSON rule names the class, because plain JSON data
   * does not tell it.
   */
  @JSONProperty(GeoFence) geoFence: GeoFence | null = null;
}
