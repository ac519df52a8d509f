import { md5 } from 'js-md5';
import type { Status } from '../../masterData/checkCatalogue';

/** The digests of the check lists. They show whether a stored check was made with the same lists. */
export class ListDigests {
  /** The lists as JSON texts, by their names. */
  private readonly texts = new Map<string, string>();

  /** Remembers lists as they come from the catalogue. Positions that are added later do not change the digest. */
  remember(lists: readonly Status[]): void {
    for (const list of lists) this.texts.set(list.name, JSON.stringify(list));
  }

  /**
   * Returns the digest of a list, or an empty text if the list is unknown. It is only computed when it is needed,
   * because that is slow.
   */
  compute(listName: string): string {
    const text = this.texts.get(listName);
    return text ? md5(text) : '';
  }
}
