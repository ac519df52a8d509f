/*
 * Holds the state of a combobox and decides what keys and clicks do with it. Options are wrapped
 * in writable computeds, so that the rest of the code need not know whether the page passed
 * observables or plain values. Text and chosen record follow each other: a choice writes its label
 * into the text, and a text that differs from the label removes the choice. The text reaches the
 * filter after a delay, and the filter determines the rows. The first opening builds the list;
 * later ones just show it.
 */
import {
  computed,
  isObservable,
  isWriteableObservable,
  type Observable,
  observable,
  type PureComputed,
  pureComputed,
  unwrap,
  type WritableComputed,
} from 'knockout';
import { BusyItem, BusyItemType } from '../busyItem';
import { dispatchInputEvent, ENTER, TAB } from './handlers';
import { onRemoval } from './lifetime';

const ESCAPE = 27;
const UP = 38;
const DOWN = 40;

/** Milliseconds after the last key until the list is filtered. */
const FILTER_DELAY = 250;

type Options = Record<string, unknown>;
type Label = string | ((record: unknown) => unknown) | null;
type Style = Record<string, unknown>;

const toText = (value: unknown): string => String(unwrap(value) ?? '');

/** Writes into an observable, if it is writable. Returns whether the target is an observable. */
function write(target: unknown, value: unknown): boolean {
  // A read-only computed takes no value but still counts as an observable, so `option` does not
  // overwrite it with a plain value.
  if (isWriteableObservable(target)) target(value);
  return isObservable(target);
}

/** One row of the list. */
export class ComboboxItem {
  readonly label = pureComputed(() => this.parent.getLabel(this.item));
  /**
   * The active record is kept in the combobox, not in the row, because a change of the filter
   * creates new rows. Rows are recognised by their record, so records have to be distinct.
   */
  readonly active = pureComputed(() => this.parent.activeValue() === this.item);
  readonly highlighted = observable(false);

  constructor(
    readonly parent: ComboboxModel,
    readonly item: unknown,
  ) {}

  onMouseOver(): void {
    this.highlighted(true);
  }

  onMouseOut(): void {
    this.highlighted(false);
  }

  onClick(): void {
    this.parent.choose(this.item);
    this.parent.hide();
  }
}

/** The view model of a combobox. */
export class ComboboxModel {
  /**
   * Plain options cannot report changes. Raising this number makes the computeds below read their
   * options again. It has to be declared before them, because they read it as soon as they are
   * created.
   */
  private readonly optionsReplaced = observable(0);

  readonly opValue = this.option<unknown>('value', '');
  readonly opSelectedValue = this.option<unknown>('selectedValue', null);
  readonly opData = this.option<unknown[]>('data', []);
  readonly opCheckedTextInput = this.option<{ data?: unknown } | null>('checkedTextInput', null);
  readonly opFilter = this.option('filter', true);
  readonly opFilterMinValueLength = this.option('filterMinValueLength', 0);
  readonly opFilterMinDataLength = this.option('filterMinDataLength', 0);
  readonly opMaxCount = this.option('maxCount', 0);
  readonly opLabel = this.option<Label>('label', null);
  readonly opPlaceholder = this.option('placeholder', '');
  readonly opEnable = this.option('enable', true);
  readonly opInputType = this.option('inputType', 'text');
  readonly opInputStyle = this.option<Style>('inputStyle', {});
  readonly opItemStyle = this.option<Style>('itemStyle', {});
  readonly opOnRemove = this.option<((record: unknown) => unknown) | null>('onRemove', null);
  readonly opOnChange = this.option<(() => unknown) | null>('onChange', null);

  readonly inputFocus = observable(false);
  /** Whether the list was opened before. From then on, it is part of the page. */
  readonly loaded = observable(false);
  readonly visible = observable(false);
  /** The record that the arrow keys have reached. */
  readonly activeValue = observable<unknown>(null);
  readonly selectedValue: Observable<unknown> | WritableComputed<unknown>;
  /** The text of the input. */
  readonly value: Observable<unknown> | WritableComputed<unknown>;
  readonly data: PureComputed<ComboboxItem[]> = pureComputed(() =>
    this.getShownRecords().map((record) => new ComboboxItem(this, record)),
  );

  private readonly filterText: Observable<string>;

  constructor(
    private readonly element: Element,
    private readonly getOptions: () => Options,
  ) {
    this.selectedValue = 'selectedValue' in getOptions() ? this.opSelectedValue : observable<unknown>(null);
    this.value = this.findValue();
    // The label is shown before the filter text is set, so a town "Ulm" chosen from the start
    // filters at once. It also comes before the subscriptions, so this first text does not call
    // `onChange`.
    this.showSelected();
    this.filterText = observable(this.getText());

    let delay: ReturnType<typeof setTimeout>;
    onRemoval(element, () => clearTimeout(delay));
    this.value.subscribe(() => {
      clearTimeout(delay);
      delay = setTimeout(() => this.filterText(this.getText()), FILTER_DELAY);
      const selected = this.selectedValue();
      // After a choice, the text equals the label and the choice stays. If the driver shortens
      // "Ulm" to "Ul", the choice is removed.
      if (selected != null && this.getLabel(selected) !== this.getText()) this.selectedValue(null);
      this.opOnChange()?.();
    });
    this.selectedValue.subscribe(() => {
      this.showSelected();
      this.opOnChange()?.();
    });
    this.opEnable.subscribe((isEnabled) => {
      if (!isEnabled) this.visible(false);
    });
  }

  show(): void {
    if (!this.loaded()) this.load();
    this.inputFocus(true);
    this.visible(true);
  }

  hide(): void {
    // A click on a row or button can take the focus from the input, so it is returned for further
    // typing.
    this.inputFocus(true);
    this.visible(false);
  }

  choose(record: unknown): void {
    this.selectedValue(record);
    dispatchInputEvent(this.element);
  }

  onInputClick(): void {
    if (!this.opEnable()) return;
    if (this.visible()) this.hide();
    else this.show();
  }

  onRemoveClick({ item }: ComboboxItem): void {
    if (this.opEnable()) this.opOnRemove()?.(item);
  }

  /** Handles a key. Returns whether the browser may handle it as well. */
  onKeyPress(_data: unknown, event: KeyboardEvent): boolean {
    const isOver = !this.opEnable() || (this.visible() ? this.onKeyInList(event) : this.onKeyInInput(event));
    // A key that the combobox has used, such as Enter for a choice, must not trigger handlers of
    // outer elements as well.
    if (!isOver) event.stopPropagation();
    return isOver;
  }

  getLabel(record: unknown): string {
    const label = this.opLabel();
    if (typeof label === 'function') return toText(label(record));
    return toText(label ? (record as Record<string, unknown>)[label] : record);
  }

  private onKeyInInput({ keyCode }: KeyboardEvent): boolean {
    if (keyCode === ESCAPE) return false;
    // Tab leaves the input. A list that opens then would cover the next inputs.
    if (![ENTER, UP, DOWN, TAB].includes(keyCode)) this.show();
    return true;
  }

  private onKeyInList({ keyCode }: KeyboardEvent): boolean {
    const records = this.data().map(({ item }) => item);
    // This is -1 if no record is active or if the filter has removed the active one. Enter then
    // chooses nothing, and the arrow keys start from the beginning or end.
    const active = records.indexOf(this.activeValue());
    switch (keyCode) {
      case ENTER:
        if (active >= 0) this.choose(records[active]);
        this.activeValue(null);
        this.hide();
        // `active` was determined before the choice was cleared, so it still tells whether Enter
        // chose a record. If not, the browser may handle the key.
        return active < 0;
      case ESCAPE:
        this.activeValue(null);
        this.hide();
        return false;
      case UP:
      case DOWN: {
        const count = records.length;
        // With four records, Down leads from 3 to 4 % 4 = 0, and from no record (-1) to 0. Up
        // leads from 0 to 3, from 1 to 4 % 4 = 0, and from no record to 3 as well.
        const next = keyCode === DOWN ? active + 1 : Math.max(active, 0) + count - 1;
        if (count > 0) this.activeValue(records[next % count]);
        return count === 0;
      }
      case TAB:
        // `hide` would return the focus to the input, which Tab is about to leave.
        this.visible(false);
    }
    return true;
  }

  /** Builds the list for the first time, which can take long. */
  private load(): void {
    // Input is blocked while the list is built, but not after that (0 ms), because the driver continues to type.
    const busy = new BusyItem(BusyItemType.SYNC, true, undefined, 0);
    // A label function from the page can fail. The busy item is removed even then, and because
    // `loaded` stays false, the next opening tries again.
    try {
      this.data();
    } finally {
      busy.remove();
    }
    this.loaded(true);
  }

  private getShownRecords(): unknown[] {
    const records = this.opData() ?? [];
    const text = this.filterText().toLowerCase();
    const isFiltered =
      this.opFilter() &&
      records.length >= this.opFilterMinDataLength() &&
      text !== '' &&
      text.length >= this.opFilterMinValueLength();
    const found = isFiltered
      ? records.filter((record) => this.getLabel(record).toLowerCase().includes(text))
      : records;
    // The limit counts matches, not searched records. A limit of 0 shows the whole result.
    return this.opMaxCount() > 0 ? found.slice(0, this.opMaxCount()) : found;
  }

  private getText(): string {
    return toText(this.value());
  }

  private showSelected(): void {
    const selected = this.selectedValue();
    // The comparison ends the mutual updates of text and choice. A removed choice leaves the text
    // alone; otherwise, the input would be emptied while the driver types.
    if (selected != null && this.getLabel(selected) !== this.getText()) this.value(this.getLabel(selected));
  }

  private findValue(): ComboboxModel['value'] {
    if (this.opCheckedTextInput()) {
      return this.keep(
        () => unwrap(this.opCheckedTextInput()?.data),
        (text) => write(this.opCheckedTextInput()?.data, text),
      );
    }
    return 'value' in this.getOptions() ? this.opValue : observable<unknown>('');
  }

  /**
   * Returns an observable for an option of the binding. It can be written even if the option itself is a plain value.
   */
  private option<T>(name: string, initial: T): WritableComputed<T> {
    return this.keep(
      () => {
        this.optionsReplaced();
        const options = this.getOptions();
        // The initial value replaces a missing option, but not one that is present and undefined.
        return (name in options ? unwrap(options[name]) : initial) as T;
      },
      (value) => {
        const options = this.getOptions();
        if (write(options[name], value)) return;
        // The plain value is kept in the options object itself, until the binding supplies another
        // one. `peek` prevents a computed that writes here from depending on the counter.
        options[name] = value;
        this.optionsReplaced(this.optionsReplaced.peek() + 1);
      },
    );
  }

  private keep<T>(read: () => T, write: (value: T) => void): WritableComputed<T> {
    // Observables of the page can outlive the element. Without disposal, they would keep updating
    // this computed.
    return computed({ read, write, disposeWhenNodeIsRemoved: this.element });
  }
}
