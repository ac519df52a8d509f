import type { AdditionalText } from '../../model/data/additionalText';
import type { JobStatus } from '../../model/data/status/jobStatus';
import type { GroupageModule } from './groupageEx';
import { distinct, type Item, type Items, tasksOf, toItems } from './items';

/**
 * The "numbers" (`no`) of texts about the order. Screens show these texts in their own form, so general lists leave
 * them out.
 */
const orderTexts = ['OTS1', 'OTS2', 'OTR1', 'OTR2'];
/** Numbers of texts that are shown elsewhere, so general lists leave them out. */
const reserved = ['SNDN', 'internal_order_note', ...orderTexts, 'SI3'];
const reservedInLists = [...reserved, 'DRVN', 'PRODUCT_CODE'];

const BEFORE_PROCESSING = 'BEFORE_PROCESSING';

/** The members of an additional text that lists need. */
export interface TextInfo {
  recType: string;
  text: string;
  no: string;
}

const same = (a: readonly string[], b: readonly string[]) =>
  a.length === b.length && a.every((value, index) => value === b[index]);

const toInfo = ({ recType, text, no }: AdditionalText): TextInfo => ({ recType, text, no });

/** Texts of the back-end for stops, consignments and packages: notes, alerts, links and codes. */
export const additionalTexts = {
  _getVisited(level: string, items: Items, perChild?: boolean): readonly Item[] {
    const given = items ? toItems(items) : tasksOf(this.groupage.data(), level);
    if (!perChild) return given;
    const children: Item[] = [];
    for (const item of given) children.push(...tasksOf(item, level));
    return children;
  },

  /**
   * Returns the texts with these numbers (`no`). After the first text, a further one is only added if it differs from
   * the others, but has the number of one of them.
   *
   * @param isAlertMode if true, only texts that the driver must read before the work are returned
   */
  getAdditionalTextInfoByNo(
    level: string,
    no: string | readonly string[],
    isAlertMode?: boolean,
    items?: Items,
    textsOnly?: boolean,
    perChild?: boolean,
  ): (AdditionalText | string | { text: string })[] {
    const numbers: readonly string[] = Array.isArray(no) ? no : [no as string];
    const texts: string[] = [];
    const found: (AdditionalText | { text: string })[] = [];
    const add = (entry: AdditionalText) => {
      const isKnownNo = found.some((other) => 'no' in other && other.no === entry.no);
      const isNew = !found.some(({ text }) => text === entry.text);
      if (found.length > 0 && !(isKnownNo && isNew)) return;
      found.push(entry);
      texts.push(entry.text);
    };
    const take = (entry: AdditionalText) => {
      for (const number of numbers) {
        if (orderTexts.includes(number)) {
          const text = entry.text.replace(',', ' - ');
          if (textsOnly) texts.push(text);
          else if (!found.some((other) => other.text === text)) found.push({ text });
          return;
        }
        if (isAlertMode) {
          if (!entry.hasAlert(BEFORE_PROCESSING)) return;
          add(entry);
          if (number === 'DRVN') this._raise();
          return;
        }
        if (textsOnly) texts.push(entry.text);
        else add(entry);
      }
    };
    for (const { target } of this._getVisited(level, items, perChild)) {
      const handled = new Set<AdditionalText>();
      for (const number of numbers)
        for (const entry of target.getAdditionalTextElementsByNo(number)) {
          if (!handled.has(entry)) take(entry);
          handled.add(entry);
        }
    }
    return textsOnly ? distinct(texts) : found;
  },

  /** Returns the texts that the driver must read before the work. */
  getAdditionalTextInfoByRecType(
    level: string,
    recType?: string,
    items?: Items,
    perChild?: boolean,
    viewType?: string,
  ): AdditionalText[] {
    const found: AdditionalText[] = [];
    const valuesOf = (list: readonly AdditionalText[], name: 'text' | 'recType' | 'viewType') =>
      list.map((entry) => entry[name]);
    const isWanted = (entry: AdditionalText, selected: readonly AdditionalText[]) => {
      if (found.length === 0) return true;
      if (!recType && !viewType) return !found.some(({ text }) => text === entry.text);
      const kind = recType ? 'recType' : 'viewType';
      return (
        same(valuesOf(found, kind), valuesOf(selected, kind)) &&
        !same(valuesOf(found, 'text'), valuesOf(selected, 'text'))
      );
    };
    for (const { target } of this._getVisited(level, items, perChild)) {
      let selected = target.additionalTextList;
      if (recType) selected = target.getAdditionalTextElements(recType);
      else if (viewType) selected = target.getAdditionalTextElementsByViewType(viewType);
      for (const entry of selected) {
        if (reserved.includes(entry.no) || !entry.hasAlert(BEFORE_PROCESSING)) continue;
        if (!isWanted(entry, selected)) continue;
        found.push(entry);
        this._raise();
      }
    }
    return found;
  },

  getAdditionalTextInfoTextArray(
    items: Items,
    recType = '',
    alert = '',
    level = '',
    perChild?: boolean,
  ): string[] {
    const texts: string[] = [];
    for (const { target } of this._getVisited(level, items ?? [], perChild)) {
      const selected = recType ? target.getAdditionalTextElements(recType) : target.additionalTextList;
      for (const entry of selected)
        if (!reserved.includes(entry.no) && (!alert || entry.hasAlert(alert))) texts.push(entry.text);
    }
    return distinct(texts);
  },

  /**
   * Adds the texts to `filteredAdditionalTextInfo` on every call, and returns that list. It is read with `peek`,
   * because the calling page would otherwise be drawn again.
   */
  getFilteredAdditionalTextInfo(level: string): TextInfo[] {
    for (const { target } of tasksOf(this.groupage.data(), level))
      for (const entry of target.additionalTextList)
        if (!reservedInLists.includes(entry.no) && entry.alert === '')
          this.filteredAdditionalTextInfo.push(toInfo(entry));
    return this.filteredAdditionalTextInfo.peek();
  },

  /**
   * Adds the texts to `additionalTextInfo` on every call, except for those in `filteredAdditionalTextInfo`. Returns the
   * list.
   */
  getAllAdditionalTextInfo(level: string): TextInfo[] {
    const filtered = this.filteredAdditionalTextInfo.peek();
    for (const { target } of tasksOf(this.groupage.data(), level))
      for (const entry of target.additionalTextList) {
        const { alert, recType, no } = entry;
        if (alert !== '' || !recType || recType === 'NOT_FOR_EXTERN') continue;
        const isFiltered = filtered.some(
          (other) => other.text && other.no === no && other.recType === recType,
        );
        if (!isFiltered) this.additionalTextInfo.push(toInfo(entry));
      }
    return this.additionalTextInfo.peek();
  },

  getAdditionalTextInfoByKeyValue: (
    item: Item | null | undefined,
    field: keyof AdditionalText,
    value: unknown,
  ): string => item?.target.additionalTextList.find((entry) => entry[field] === value)?.text ?? '',

  /**
   * Returns the matching texts, separated by commas. If `text` is any other word than "text", such as "Code", the
   * result is this word if a text matches, and empty if none does.
   */
  getAddInfoText(items: Items, { recType, no, text }: Partial<TextInfo>): string {
    const values: string[] = [];
    for (const { target } of toItems(items))
      for (const entry of target.getAdditionalTextElements(recType ?? ''))
        if (!no || entry.no === no) values.push(text === 'text' ? entry.text : (text ?? ''));
    return distinct(values).join(',');
  },

  findAddInfoText(items: Items, recType: string, no?: string): boolean {
    return this.getAddInfoText(items, { no, recType, text: 'Code' }) !== '';
  },

  findTextInAdditionalTextInfo(
    items: Items,
    recType: string,
    wanted: string | readonly string[],
    level?: string,
    perChild?: boolean,
  ): boolean {
    const texts = this.getAdditionalTextInfoTextArray(items, recType, '', level, perChild);
    return (Array.isArray(wanted) ? wanted : [wanted]).some((text) => texts.includes(text));
  },

  getCustomReferenceByRecType(items: Items, recType: string): string[] {
    const ids: string[] = [];
    for (const { target } of toItems(items))
      for (const reference of target.customerRefList ?? [])
        if (reference.recType === recType) ids.push(reference.customerRefId);
    return distinct(ids);
  },

  getTransportType: (status: JobStatus): string | undefined =>
    status.getAdditionalTextElements('TYPE_OF_TRANSPORT')[0]?.text,
} satisfies ThisType<GroupageModule>;
