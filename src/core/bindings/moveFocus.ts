import { Interactor } from '../../contracts/interactor';
import { Container } from '../dependencyInjection';

/**
 * Moves the focus after a key press. The browser does not handle the key: Tab would move on from the new element, and
 * Enter would press it if it is a button.
 */
export function moveFocus(event: Event, elements: readonly HTMLElement[]): void {
  if (elements.length === 0) return;
  event.preventDefault();
  Container.get(Interactor).interact(() => {
    for (const element of elements) element.focus();
  });
}
