import { getProperties } from '../../core/defineProps';
import type { Class } from '../../core/dependencyInjection';

/** A record with typed properties. All of them start unset, and the stored form names every one. */
export abstract class TypedRecord {
  constructor() {
    for (const { name } of getProperties(new.target as unknown as Class)) {
      (this as Record<string, unknown>)[name] = '';
    }
  }
}
