/*
 * Adds personal data, NFC ids and a login name to a registered object.
 */
import { Registered } from './registered';

export class User extends Registered {
  birthday = '';
  name1 = '';
  name2 = '';
  name3 = '';
  userNfcId = '';
  userNfcId2 = '';
  personnelNumber = '';
  /** The login name. */
  userName = '';
}
