import type { BindingHandler } from 'knockout';

/**
 * After a click has moved the focus, the release of the mouse button would remove the selection. So a release is
 * ignored for this many milliseconds.
 */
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
