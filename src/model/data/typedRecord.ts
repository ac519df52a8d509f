import { getProperties } from '../../core/defineProps';
import type { Class } from '../../core/dependencyInjection';

/** A record with typed properties. All are unset at first, and the stored JSON contains even the unset ones. */
export abstract class TypedRecord {
  constructor() {
    for (const { name } of getProperties(new.target as unknown as Class)) {
      (this as Record<string, unknown>)[name] = '';
    }
  }
}
