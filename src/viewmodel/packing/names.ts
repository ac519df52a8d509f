/*
 * Finds the text and the sort number for a kind of packing. Translations are looked up first under
 * two spellings of the key, and the other methods fall back to the id or to a given text in the
 * order that the settings or the caller name.
 */
import type { PackingEntry as PackingKind } from '../../masterData/mdPacking';
import type { PackingParent } from './packingParent';

type Names = typeof names;
interface Named extends Names {
  readonly baseVm: Pick<PackingParent, 'i18nTranslate' | 'settings'>;
  readonly mdPackingList: readonly PackingKind[];
}

/**
 * Both ids are optional because callers can hold either one; `packingId` wins if both are set.
 */
export interface NamedPacking {
  packingId?: string;
  id?: string;
  text?: string;
}

/** The names of the kinds of packing, and the order in which they are shown. */
export const names = {
  // An unknown kind or a sort id that is not numeric gives 0, never NaN, which would break
  // sorting.
  getSortIdByPackingId(id: string): number {
    const found = this.mdPackingList.find((kind) => kind.id === id);
    return Number.parseFloat(String(found?.sortId)) || 0;
  },

  getPackingTranslation(id: string): string {
    for (const key of [`Packing.${id}`, `packing.${id}`]) {
      const text = this.baseVm.i18nTranslate(key);
      // A text equal to its key counts as not translated, so the second spelling is tried.
      if (text !== key) return text;
    }
    return '';
  },

  getPackingName(id: string): string {
    return this.getPackingTranslation(id) || id;
  },

  /** @param order the texts to try, one after the other; by default, the settings determine them */
  getPackingNameByOrder(packing: NamedPacking, order?: string): string {
    const id = packing.packingId || packing.id || '';
    const text = packing.text || '';
    switch (order ?? this.baseVm.settings()?.packingTextOrder) {
      case 'translation-text-id':
        return this.getPackingTranslation(id) || text || id;
      case 'translation-id':
        return this.getPackingName(id);
      case 'text-translation-id':
        return text || this.getPackingName(id);
      case 'text-id':
        return text || id;
      case 'text':
        return text;
      case 'id':
        return id;
      // Without a known order there is no fallback, so the result can be empty.
      default:
        return this.getPackingTranslation(id);
    }
  },
} satisfies ThisType<Named>;
