import { getObjectValue } from '../../../core/objectPath';

interface Comparable {
  equals(other: unknown): boolean;
}

/** A list that can be searched. */
export class Collection<Element> extends Array<Element> {
  contains(item: Element | null | undefined): boolean {
    if (!item) return false;
    if (typeof (item as Partial<Comparable>).equals !== 'function') return this.includes(item);
    return this.some((element) => (item as unknown as Comparable).equals(element));
  }

  /**
   * Returns the elements with this value at the path.
   *
   * @param isList whether there is a list at the path, which has to contain the value
   */
  findByAttribute(path: string, value: unknown, isList = false): Collection<Element> {
    const found = new Collection<Element>();
    if (!path) return found;
    for (const element of this) {
      const member = getObjectValue(element, path, isList);
      if (isList ? Array.isArray(member) && member.includes(value) : member === value) found.push(element);
    }
    return found;
  }

  count(test?: (element: Element) => unknown): number {
    return test ? this.reduce((count, element) => (test(element) ? count + 1 : count), 0) : this.length;
  }
}
