import { applyBindingsToNode, type BindingHandler, computed, unwrap } from 'knockout';
import { parseDecimal } from '../numbers';

/**
 * A field for a number. At first, it shows its value. If the binding `prefilled` is "false", it shows 0 instead, and if
 * `prefilled` is "empty", it shows nothing.
 */
export const numericValue: BindingHandler = {
  init(input: HTMLInputElement, valueAccessor, allBindings, _viewModel, context) {
    const value = computed({
      read() {
        const prefilled = unwrap(allBindings.get('prefilled'));
        if (prefilled === 'false') return 0;
        if (prefilled !== 'empty') return unwrap(valueAccessor());
        valueAccessor()('');
        return '';
      },
      write(written: string) {
        const number = parseDecimal(written);
        if (number !== undefined) valueAccessor()(number);
        else if (!String(written).trim()) valueAccessor()('');
      },
      disposeWhenNodeIsRemoved: input,
    });
    applyBindingsToNode(input, { value }, context);
  },
};
