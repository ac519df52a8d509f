import type { BindingHandler } from 'knockout';

/** Milliseconds in which the click that has moved the focus may still end. Its end would remove the selection. */
const CLICK_TIME = 500;

/** Selects the whole text when the input gets the focus. */
export const selectOnFocus: BindingHandler = {
  init(input: HTMLInputElement) {
    let focused = Number.NEGATIVE_INFINITY;
    input.addEventListener('focus', () => {
      focused = performance.now();
      input.select();
    });
    input.addEventListener('mouseup', (event) => {
      if (performance.now() - focused < CLICK_TIME) event.preventDefault();
    });
  },
};
