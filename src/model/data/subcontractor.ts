/*
 * Plain contact data of a subcontractor, with empty texts as defaults.
 */
import { Registered } from './registered';

export class Subcontractor extends Registered {
  subcontractorNo = '';
  name = '';
  address = '';
  phone = '';
  email = '';
  web = '';
  postcode = '';
  city = '';
}
