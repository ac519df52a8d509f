/*
 * Pairs a service code with a list of objects, and can clone itself.
 */
import { copied, copyOf } from './copy';

export class ExtraService {
  code: string;
  keyValuePairs: object[] = [];

  constructor(code = '') {
    this.code = code;
  }

  clone(): this {
    return copyOf(this, { keyValuePairs: copied });
  }
}
