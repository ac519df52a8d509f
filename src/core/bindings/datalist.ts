import { type BindingHandler, isWriteableObservable, unwrap } from 'knockout';
import { computedUntilRemoved, onRemoval } from './lifetime';

/** The name of an item's member, or a function of the item. If it is missing, the item itself is the value. */
type MemberOption = string | ((item: unknown) => unknown) | undefined;

function read(item: unknown, option: MemberOption): unknown {
  if (typeof option === 'function') return unwrap(option(item));
  return option ? unwrap((item as Record<string, unknown>)[option]) : item;
}

let lists = 0;

/**
 * Offers a list of items in a text field. A text that is not in the list is written into the view model, but disappears
 * from the field.
 */
export const datalist: BindingHandler = {
  after: ['value'],

  init(input: HTMLInputElement, valueAccessor) {
    const list = document.createElement('datalist');
    list.id = `mox-datalist-${++lists}`;
    input.setAttribute('list', list.id);
    (input.parentNode ?? document.body).appendChild(list);
    onRemoval(input, () => list.remove());

    const getOptions = () => unwrap(valueAccessor());
    const getItems = (): unknown[] => unwrap(getOptions().options) ?? [];
    const getText = (item: unknown): string => String(read(item, unwrap(getOptions().optionsText)) ?? '');
    const getValue = (item: unknown): unknown => read(item, unwrap(getOptions().optionsValue));

    const showValue = (): void => {
      const value = unwrap(getOptions().value);
      const item = getItems().find((one) => getValue(one) === value);
      input.value = item === undefined ? '' : getText(item);
    };
    computedUntilRemoved(input, showValue);

    let isRefilled = false;
    input.addEventListener('change', () => {
      // The new list has caused this event, not the driver. The value has to stay, because the list may still be
      // incomplete.
      if (isRefilled) return;
      const item = getItems().find((one) => getText(one) === input.value);
      const { value } = getOptions();
      if (isWriteableObservable(value)) value(item === undefined ? input.value : getValue(item));
      showValue();
    });

    computedUntilRemoved(input, () => {
      const description = unwrap(getOptions().optionsDescription);
      list.textContent = '';
      for (const item of getItems()) {
        const option = document.createElement('option');
        option.value = getText(item);
        if (description) option.textContent = String(read(item, description) ?? '');
        list.appendChild(option);
      }
      isRefilled = true;
      input.dispatchEvent(new Event('change', { bubbles: true }));
      isRefilled = false;
    });
  },
};
