import type { Observable } from 'knockout';
import { isObservable, observable } from 'knockout';
import { compileExpression } from '../../core/codeBinder';
import { anchorMarkup, type ParseTextOptions, parseText } from '../../core/parseText';
import type { GroupageModule } from './groupageEx';
import { type Item, type Items, toItems, visit } from './items';

type Found = 'hasLoadingAids' | 'hasDangerousGoods' | 'hasCashOnDelivery' | 'hasAppointment' | 'hasAdvice';

const isExchanged = ({ packing }: { packing?: readonly { exchange: boolean }[] }) =>
  !!packing?.some(({ exchange }) => exchange === true);

/** The link target is read from the element, because texts of the back-end must never become part of an expression. */
const OPEN_DOCUMENT = `function() {
  $root.software.downloadFile($element.getAttribute('href'))
    .then(function (uri) { $root.software.launchApplicationByUri(uri, 'application/pdf'); });
}`;

const linkOptions = (isPlainLink?: boolean, isDocument?: boolean): ParseTextOptions => {
  if (isPlainLink) return { renderer: { image: false, phoneNo: false } };
  if (!isDocument) return { renderer: { image: false, link: false } };
  const link = (target: string, text: string) => anchorMarkup(target, text, OPEN_DOCUMENT);
  return { renderer: { image: false, phoneNo: false, link } };
};

/**
 * Notes that the driver must know about a stop or a consignment. A function that finds such a note also shows its icon.
 */
export const notes = {
  _raise(name?: Found): true {
    if (name) this[name](true);
    this.hasImportantNotes(true);
    this.hasNotes(true);
    return true;
  },

  getExchangeJob: isExchanged,

  getLoadingAids(items: Items | object, level?: string, _all?: boolean): boolean {
    const isFound = visit(items, level).some(
      (item) =>
        item.target.hasFlag('PALLET_EXCHANGE_REQUIRED') ||
        (item.getLevel() === 'job' && isExchanged(item.target)),
    );
    return isFound && this._raise('hasLoadingAids');
  },

  getDangerousGoods(items: Items | object, level?: string, _all?: boolean): boolean {
    const isFound = visit(items, level).some(({ target }) => target.hasFlag('DANGEROUS_GOOD'));
    return isFound && this._raise('hasDangerousGoods');
  },

  getCash(items: Items | object, level?: string, _all?: boolean): boolean {
    const types = this._getPaymentTypes('editRecType', 'getCash', 'editRecType Syntax: ');
    const isFound = visit(items, level).some(({ target }) => types.some((type) => target.getPayment?.(type)));
    return isFound && this._raise('hasCashOnDelivery');
  },

  getAdvice(items: Items | object, level?: string, _all?: boolean): boolean {
    const isFound = visit(items, level).some(
      (item) => this.getAdditionalTextInfoByKeyValue(item, 'additionalCode', 'ADVICE') !== '',
    );
    return isFound && this._raise('hasAdvice');
  },

  getAppointment(items: Items): boolean {
    return !!this.getAppointmentElement(items) && this._raise('hasAppointment');
  },

  /** Sets the member that is named after the flag. Pages bind it. */
  _showFlag(flag: string, isSet: boolean): void {
    const members = this as unknown as Partial<Record<string, Observable<boolean>>>;
    const shown = members[flag];
    if (isObservable(shown)) shown(isSet);
    else members[flag] = observable(isSet);
  },

  findFlag(items: Items | object, level?: string, _all?: boolean, flag = ''): boolean {
    if (!visit(items, level).some(({ target }) => target.hasFlag(flag))) return false;
    this._showFlag(flag, true);
    return this._raise();
  },

  getLiftRequired(items: Items | object, level?: string, all?: boolean): boolean {
    return this.findFlag(items, level, all, 'LIFT_REQUIRED');
  },

  getDeliveryToPointOfUse(items: Items | object, level?: string, all?: boolean): boolean {
    return this.findFlag(items, level, all, 'DELIVERY_TO_POINT_OF_USE');
  },

  getDeliveryOriginalDocuments(items: Items | object, level?: string, all?: boolean): boolean {
    return this.findFlag(items, level, all, 'DELIVER_ORIGINAL_DOCUMENTS');
  },

  getDepositPermission(items: Items | object, level?: string, all?: boolean): boolean {
    return this.findFlag(items, level, all, 'DEPOSIT_PERMISSION');
  },

  /** Returns the last text that was found, as HTML. `additionalLinks` collects all of them. */
  getAdditionalLink(
    items: Items | object,
    level?: string,
    _all?: boolean,
    recType = '',
    isPlainLink?: boolean,
    isDocument?: boolean,
  ): string {
    let markup = '';
    for (const item of visit(items, level)) {
      const text = this.getAdditionalTextInfoByKeyValue(item, 'recType', recType);
      if (!text) continue;
      markup = parseText(text, linkOptions(isPlainLink, isDocument));
      this.additionalLinks.push(markup);
      this._raise();
    }
    return markup;
  },

  /** @param importantOnly if true, the search ends at the first important note */
  getImportantNotesFromItem(items: Items, level: string, importantOnly?: boolean, _all?: boolean): boolean {
    if (importantOnly) this.hasImportantNotes(false);
    this.hasNotes(false);
    const isEnough = () => !!importantOnly && this.hasImportantNotes.peek();
    const find = (isFound: boolean) => {
      if (isFound) this.hasNotes(true);
      return isFound;
    };

    this.getAppointment(items);
    if (isEnough()) return true;
    this.getAdvice(items, level);
    if (isEnough()) return true;
    this.getAdditionalTextInfoByRecType('job');
    if (isEnough()) return true;
    this.getLoadingAids(items, level);
    if (isEnough()) return true;
    this.getAdditionalLink(items, level, false, 'DOCUMENT_LINK');
    this.getDangerousGoods(items, level);
    this.getDeliveryToPointOfUse(items, level);
    if (isEnough()) return true;
    if (find(this.getDeliveryOriginalDocuments(items, level)) && importantOnly) return true;
    find(this.getCash(items, 'job'));
    if (find(this.signature.checkSignOnShippingNote(level)) && isEnough()) return true;
    find(this.getLiftRequired(items, level));
    if (find(this.getDepositPermission(items, level)) && isEnough()) return true;
    return this.hasImportantNotes.peek();
  },

  checkStatusNotes: (items: Items): boolean =>
    toItems(items).some(({ currentStatus }) => 'notes' in (currentStatus.master.flags ?? {})),

  /** Shows the note that the current status defines. Returns whether there is one. */
  getNotes(task: Item): boolean {
    const flags = task.currentStatus.master.flags as { notesExpr?: string; notes?: string } | undefined;
    const note = flags?.notesExpr
      ? compileExpression(flags.notesExpr, ['item', 'self'])(task, this)
      : flags?.notes;
    if (!note) return false;
    this.notes(`notes.${note}`);
    return true;
  },
} satisfies ThisType<GroupageModule>;
