import { applyBindingsToNode, type BindingHandler, computed, unwrap } from 'knockout';
import { parseDecimal } from '../numbers';

/** A field for a number; `prefilled` says whether it starts with the value, with 0 ("false") or empty ("empty"). */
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
