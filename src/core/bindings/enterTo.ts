import { type BindingHandler, unwrap } from 'knockout';
import { ENTER, onKeys, TAB } from './handlers';
import { moveFocus } from './moveFocus';

/**
 * Enter and Tab move the focus to the element with the given class. If there are several, the last one gets the focus.
 */
export const enterTo: BindingHandler = {
  init(element: HTMLElement, valueAccessor) {
    onKeys(element, [ENTER, TAB], (event) => {
      const targets = document.getElementsByClassName(
        unwrap(valueAccessor()),
      ) as HTMLCollectionOf<HTMLElement>;
      moveFocus(event, Array.from(targets));
    });
  },
};
