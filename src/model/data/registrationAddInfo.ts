import { copyOf } from './copy';

/** Name and phone number of a driver who is not in the master data. Copies share the entry. */
export class RegistrationAddInfo {
  driver = { name: '', phone: '' };

  clone(): this {
    return copyOf(this);
  }
}
