import { type BindingHandler, unwrap } from 'knockout';

/** Shows a number with one decimal. */
export const spinbox: BindingHandler = {
  update(input: HTMLInputElement, valueAccessor) {
    input.value = Number(unwrap(valueAccessor())).toFixed(1);
  },
};
