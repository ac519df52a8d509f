/*
 * Searches the document at each key press, so controls added after binding count too.
 */
import type { BindingHandler } from 'knockout';
import { ENTER, onKeys, TAB } from './handlers';
import { moveFocus } from './moveFocus';

/** Enter and Tab move the focus to the next form control. */
export const enterNext: BindingHandler = {
  init(element: HTMLElement) {
    onKeys(element, [ENTER, TAB], (event) => {
      const controls = document.querySelectorAll<HTMLElement>('input, textarea, select, button');
      const next = Array.from(controls).find(
        (control) => element.compareDocumentPosition(control) & Node.DOCUMENT_POSITION_FOLLOWING,
      );
      // After the last control the list is empty, and `moveFocus` leaves the key to the browser.
      moveFocus(event, next ? [next] : []);
    });
  },
};
